import { onScopeDispose, reactive, shallowRef } from 'vue'
import { codeOf } from '../../model/documents/documentStyle'
import type { Project } from '../../model/documents/project'
import { newestOnly } from '../core/records/newestOnly'
import { documentLooks, sheetOf } from './documentLooks'

/** Dresses the page in the style of its document, as long as its screen stands: the margins of a sheet would hold for every print. */
export function templateStyle() {
  const look = shallowRef(documentLooks.default)
  const element = document.createElement('style')
  element.dataset.name = 'template-style'
  const ask = newestOnly()
  onScopeDispose(() => element.remove())

  async function applyTemplateStyle({ template }: Project) {
    const isNewest = ask()
    // One that can't be loaded leaves the plain page.
    const [sheet, code] = await sheetOf(template).then((text) => [text, template?.code], async () => [await sheetOf(), undefined])
    if (!isNewest()) return
    element.textContent = sheet!
    document.head.append(element)
    look.value = documentLooks[codeOf(code)]
  }
  return reactive({ look, applyTemplateStyle })
}
