import { BlockList, isIPv6 } from 'node:net'

const privateNetworks = new BlockList()
for (const [net, prefix] of [['127.0.0.0', 8], ['10.0.0.0', 8], ['172.16.0.0', 12], ['192.168.0.0', 16]] as const) privateNetworks.addSubnet(net, prefix)
privateNetworks.addAddress('::1', 'ipv6')
privateNetworks.addSubnet('fc00::', 7, 'ipv6')

/** Returns whether an IP address is this machine or in a private network, such as that of a container. */
export const isPrivateAddress = (address: string) => privateNetworks.check(address, isIPv6(address) ? 'ipv6' : 'ipv4')
