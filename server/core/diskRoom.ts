import { statfs } from 'node:fs/promises'

/** Bytes that stay free for the database: without them nobody could even sign in. */
const spare = 500_000_000

/** Whether the disk of a folder has room for so many bytes more. */
export async function hasRoom(folder: string, size = 0) {
  const { bavail, bsize } = await statfs(folder)
  return bavail * bsize - size >= spare
}
