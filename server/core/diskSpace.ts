import { statfs } from 'node:fs/promises'

/** Bytes that files leave free for the database: with a full disk, nobody could even sign in. */
const reserved = 500_000_000

/** Returns whether `size` more bytes fit on the disk of this folder. */
export async function hasSpace(folder: string, size = 0) {
  const { bavail, bsize } = await statfs(folder)
  return bavail * bsize - size >= reserved
}
