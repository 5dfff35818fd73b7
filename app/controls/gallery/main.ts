/*
 * Collects the `*.gallery.vue` components of the project and shows them on one page. In the query,
 * `only` limits them to one name and `lang` replaces the stored language. Examples and language
 * are awaited before the app is created.
 */
import { createApp, type Component } from 'vue'
import '../../styles/tokens.css'
import '../../styles/base.css'
import { authPersistence } from '../../core/device/authPersistence'
import { reportException } from '../../core/http/errorReporter'
import { keepFocus } from '../../core/navigation/keptFocus'
import { useLanguage, type Language } from '../../core/texts/texts'
import GalleryPage from './GalleryPage.vue'

/**
 * Gives a function for each file that loads it on demand, so examples removed by the filter are
 * never loaded.
 */
const files = import.meta.glob<Component>('/**/*.gallery.vue', { import: 'default' })
const query = new URLSearchParams(location.search)
const only = query.get('only')

/** If an example can't be loaded, the error is reported and the others are still shown. */
const examples = await Promise.all(Object.entries(files)
  .map(([file, load]) => {
    // "/app/forms/Total.gallery.vue" gives the folder "app/forms" and the name "Total". A name may
    // only have letters, digits and underscores: with a hyphen there is no match, and this line
    // throws.
    const [, folder, name] = /^\/(.+)\/(\w+)\.gallery\.vue$/.exec(file)!
    return { folder, name, load }
  })
  .filter(({ name }) => !only || name === only)
  .map(async ({ folder, name, load }) => ({ folder, name, view: await load().catch(reportException) })))

await useLanguage((query.get('lang') ?? authPersistence.getLang()) as Language)
const app = createApp(GalleryPage, { examples })
app.config.errorHandler = reportException
app.mount('#app')
keepFocus()
