import { getCurrentScope, onScopeDispose, shallowReactive, toRaw } from 'vue'
import { reportException } from './http/errorReporter'

/**
 * Every event of the application with what it carries. A room adds its own where it lives:
 * declare module './events' { interface Events { 'client/clear': void } }
 */
export interface Events {
  'back-online': void
  'close-all': void
  /** Who is signed in, or their name, business or place, has changed in the store. */
  'login-changed': { /** Keep the attention list that is shown until the new one arrives. */ noClear?: boolean } | undefined
  'refresh': void
  /** The page was out of sight for a minute or more: others may have changed what it shows. */
  'seen-again': void
  'routeChangeCanceled': void
}

type Listener = (payload: never) => void
type Payload<Name extends keyof Events> = undefined extends Events[Name] ? [payload?: Events[Name]] : [payload: Events[Name]]

const listeners = shallowReactive(new Map<string, Listener[]>())
const heard = (name: string) => toRaw(listeners).get(name) ?? []

/** Listens until the component, controller or scope that asked ends, or until the returned function is called. */
export function on<Name extends keyof Events>(name: Name, listener: (payload: Events[Name]) => void) {
  listeners.set(name, [...heard(name), listener])
  const off = () => { listeners.set(name, heard(name).filter((other) => other !== listener)) }
  if (getCurrentScope()) onScopeDispose(off)
  return off
}

/** Tells all listeners at once, in the order in which they came. One that throws is reported and stops no other. */
export function broadcast<Name extends keyof Events>(name: Name, ...[payload]: Payload<Name>) {
  for (const listener of heard(name)) {
    try {
      listener(payload as never)
    } catch (failure) {
      reportException(failure)
    }
  }
}

/** Whether anybody would answer: buttons and tiles whose event nobody answers are not drawn. Redraws when that changes. */
export const hasListener = (name: string) => !!listeners.get(name)?.length

/** The events that dashboard tiles and attention entries of the server may raise by their name. */
const raisable = [
  'alert', 'aside-new-estimate', 'aside-new-invoice', 'aside-new-job', 'business-changed', 'chat', 'close-all', 'confirm',
  'confirm-delete', 'copy-project', 'error', 'find-near-you', 'forbidden', 'left-menu', 'new-bid-response', 'new-custom-item', 'new-estimate', 'new-expense', 'new-form',
  'new-income', 'new-invoice', 'new-job', 'new-material-list', 'new-mileage', 'new-project', 'new-request', 'new-schedule',
  'new-timesheet', 'open-focus-list', 'open-form', 'open-showroom', 'refresh', 'refresh-focused', 'reload-profile', 'return-url',
  'scroll-disabled', 'sel-location', 'share-url', 'show-agenda-event', 'show-business-wizard', 'show-calculator',
  'show-create-account', 'show-log-in', 'show-picture-viewer', 'show-share', 'show-work-log', 'simple-input', 'toast',
  'toggle-calc', 'trigger-app-review',
]

export function raise(name: string, payload?: unknown) {
  if (raisable.includes(name)) broadcast(name as keyof Events, payload as never)
  else console.error(`Unknown event: ${name}`)
}
