import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { concurrencyLimit } from './concurrencyLimit'

/**
 * Hashing a password is slow and blocks one of Node's four worker threads, which also serve files and pictures. So only one sign-in and one
 * new password are hashed at a time, in separate queues: sign-ins don't wait for registrations.
 */
const [signIns, newPasswords] = [concurrencyLimit(1), concurrencyLimit(1)]

function derive(password: string, salt: Buffer, cost: number) {
  return new Promise<Buffer>((resolve, reject) => {
    scrypt(password, salt, 32, { N: cost, r: 8, p: 3, maxmem: cost * 2048 }, (failure, key) => (failure ? reject(failure) : resolve(key)))
  })
}

/** Returns the hash to store for a password. `cost` is scrypt's parameter N: the higher, the more time and memory each guess takes. */
export async function hashPassword(who: string, password: string, cost: number) {
  const salt = randomBytes(16)
  const key = await newPasswords(who, () => derive(password, salt, cost))
  return `${cost}:${salt.toString('base64')}:${key.toString('base64')}`
}

/** Checks a password. Without a stored one it takes just as long, so that the response time doesn't reveal which accounts exist. */
export async function isPassword(who: string, password: string, stored: string | null | undefined) {
  const [cost, salt, key] = (stored ?? nobody).split(':')
  const found = await signIns(who, () => derive(password, Buffer.from(salt, 'base64'), Number(cost)))
  return timingSafeEqual(found, Buffer.from(key, 'base64')) && !!stored
}
const nobody = `${2 ** 15}:${'A'.repeat(22)}==:${'A'.repeat(43)}=`
