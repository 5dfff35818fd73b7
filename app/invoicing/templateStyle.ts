import { onScopeDispose, reactive, shallowRef } from 'vue'
import { codeOf } from '../../model/documents/documentStyle'
import type { Project } from '../../model/documents/project'
import { newestOnly } from '../core/records/newestOnly'
import { documentLooks, sheetOf } from './documentLooks'

/** Applies the style of a document to the page, until its screen is left: its print margins would apply to everything that is printed. */
export function templateStyle() {
  const look = shallowRef(documentLooks.default)
  const element = document.createElement('style')
  element.dataset.name = 'template-style'
  const ask = newestOnly()
  onScopeDispose(() => element.remove())

  async function applyTemplateStyle({ template }: Project) {
    const isNewest = ask()
    // If the style can't be loaded, the default style is used.
    const [sheet, code] = await sheetOf(template).then((text) => [text, template?.code], async () => [await sheetOf(), undefined])
    if (!isNewest()) return
    element.textContent = sheet!
    document.head.append(element)
    look.value = documentLooks[codeOf(code)]
  }
  return reactive({ look, applyTemplateStyle })
}
