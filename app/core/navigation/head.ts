import { watchEffect } from 'vue'
import { withoutMarks } from '../../../model/withoutMarks'
import { pageState } from '../pageState'

/** Title and metadata in the page's <head>, for browsers and search engines. */
export const head = pageState(() => ({ title: '', description: '', canonicalUrl: '', mainImageUrl: '' }))

/** Sets title and description of the page, for screens that show the name of their record. */
export function updateTitle(title?: string | null, description?: string | null) {
  if (title) head.title = withoutMarks(title)
  if (description) head.description = withoutMarks(description).slice(0, 255)
}

/** Updates the tags in <head> whenever a value changes. Empty values are ignored. */
export function writeHead() {
  const set = (selector: string, content: string) => {
    if (content) document.querySelector(selector)?.setAttribute('content', content)
  }
  watchEffect(() => {
    if (head.title) document.title = `${head.title} - Bildora`
    set('meta[property="og:title"]', head.title)
    set('meta[property="og:description"]', head.description)
    set('meta[name="description"]', head.description)
    set('meta[property="og:url"]', head.canonicalUrl)
    set('meta[property="og:image"]', head.mainImageUrl)
  })
}
