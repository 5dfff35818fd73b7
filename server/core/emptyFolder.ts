import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'

/** Creates an empty folder for one test and deletes it afterwards. */
export function emptyFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'bildora-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}
