import { authPersistence } from './core/authPersistence'
import { backHome } from './core/navigation'
import { broadcast, on } from './core/events'
import { head, updateTitle, writeHead } from './core/head'
import { pullDownRefresh } from './core/pullDownRefresh'
import { urlSimplified } from './core/navigation'
import { router, screenShown } from './core/router'
import { enterScreen } from './core/screen'
import { shell } from './core/shell'
import { findText, useLanguage, type Language } from './core/texts'

/** The first texts; nothing of the page shows before them, so it tries until they are here. */
export async function firstTexts() {
  const wanted = (authPersistence.getLangNoDefault() ?? authPersistence.getLangParam() ?? 'en') as Language
  for (;;) {
    try {
      return await useLanguage(wanted)
    } catch {
      await new Promise((resolve) => setTimeout(resolve, 2000))
    }
  }
}

/** Starts the application and answers what belongs to no room. */
export function startApp() {
  authPersistence.incStartCounter()
  writeHead()
  router.beforeEach((to) => {
    broadcast('url/changed')
    pullDownRefresh.setEnabled(false)
    setPageKind(to.path, to.query.silent)
  })
}

function setPageKind(_path: string, _silent: unknown) {
  shell.isLeftMenuOpen = false
}

export function viewLoaded() {
  broadcast('close-all')
  enterScreen()
  screenShown()
}
void [backHome, on, head, updateTitle, urlSimplified, findText, useLanguage, null as unknown as Language]
