import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { fewAtOnce } from './fewAtOnce'

/**
 * Each takes a good while of one of the four threads that this process has for files and pictures, too. Whoever signs in doesn't wait for
 * those who register.
 */
const [signIns, newPasswords] = [fewAtOnce(1), fewAtOnce(1)]

function derive(password: string, salt: Buffer, cost: number) {
  return new Promise<Buffer>((resolve, reject) => {
    scrypt(password, salt, 32, { N: cost, r: 8, p: 3, maxmem: cost * 2048 }, (failure, key) => (failure ? reject(failure) : resolve(key)))
  })
}

/** `cost` is scrypt's N: what one guess takes in time and memory. */
export async function hashPassword(who: string, password: string, cost: number) {
  const salt = randomBytes(16)
  const key = await newPasswords(who, () => derive(password, salt, cost))
  return `${cost}:${salt.toString('base64')}:${key.toString('base64')}`
}

/** Takes as long for an account that does not exist, so that nobody learns which ones do. */
export async function isPassword(who: string, password: string, stored: string | null | undefined) {
  const [cost, salt, key] = (stored ?? nobody).split(':')
  const found = await signIns(who, () => derive(password, Buffer.from(salt, 'base64'), Number(cost)))
  return timingSafeEqual(found, Buffer.from(key, 'base64')) && !!stored
}
const nobody = `${2 ** 15}:${'A'.repeat(22)}==:${'A'.repeat(43)}=`
