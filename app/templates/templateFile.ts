import { itemConstants } from '../../model/documents/itemConstants'
import type { Project } from '../../model/documents/project'
import { buildData } from '../../model/forms/formData'
import { readDesign } from '../../model/forms/templateDesign'
import { res } from '../core/texts/texts'

/** Downloads a template as a file, which another business can import. */
export async function downloadTemplate({ name, design }: Project) {
  const named = { ...design!, name }
  const text = JSON.stringify({ ...named, data: buildData(named) })
  const { handOver } = await import('../core/http/fileDownloader')
  await handOver(new Blob([text]), (name || res('NO.NAMES')) + itemConstants.bildoraTemplateExt, true)
}

/** Lets the user choose a template file. Returns its elements, or nothing if the file isn't a template. */
export const chooseTemplateFile = () => new Promise<ReturnType<typeof readDesign>>((answer) => {
  const chooser = document.createElement('input')
  chooser.type = 'file'
  chooser.onchange = async () => answer(readDesign(await chooser.files?.[0]?.text() ?? ''))
  chooser.click()
})
