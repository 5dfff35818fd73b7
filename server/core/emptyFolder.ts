import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'

/** For one test, after which it goes. */
export function emptyFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'bildora-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return folder
}
