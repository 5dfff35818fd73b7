import type { BackNavigationStack } from './core/backStack'

declare global {
  interface Window {
    /** Development and test builds set these before the page's scripts. */
    DEBUG: boolean
    TEST: boolean
    /** Texts that the page's head asked for early. */
    firstTexts?: { language: string, texts: Promise<Record<string, string>> }
    /** What the first script took out of the address, so that no log sees it. */
    takenFromAddress?: Record<string, string>
    /** The phone's native part finds the stack of back steps here. */
    qvHistory: BackNavigationStack
    /** The native part of the Android app. */
    qv?: Record<string, (...args: unknown[]) => unknown>
  }
}
