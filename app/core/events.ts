import { getCurrentScope, onScopeDispose, shallowReactive, toRaw } from 'vue'
import { reportException } from './http/errorReporter'

/**
 * All events of the application, with the types of their payloads. Each feature declares its own events in its files:
 * declare module './events' { interface Events { 'client/clear': void } }
 */
export interface Events {
  'back-online': void
  'close-all': void
  /** A user has signed in or out, or the stored name, business or location of the user has changed. */
  'login-changed': { /** Keep the attention list that is shown until the new one arrives. */ noClear?: boolean } | undefined
  'refresh': void
  /** The user returns to the page after a minute or more, so its data may be outdated. */
  'seen-again': void
  'routeChangeCanceled': void
}

type Listener = (payload: never) => void
type Payload<Name extends keyof Events> = undefined extends Events[Name] ? [payload?: Events[Name]] : [payload: Events[Name]]

const listeners = shallowReactive(new Map<string, Listener[]>())
const listenersOf = (name: string) => toRaw(listeners).get(name) ?? []

/** Adds a listener. Removed when the calling component, controller or effect scope ends, or by calling the returned function. */
export function on<Name extends keyof Events>(name: Name, listener: (payload: Events[Name]) => void) {
  listeners.set(name, [...listenersOf(name), listener])
  const off = () => { listeners.set(name, listenersOf(name).filter((other) => other !== listener)) }
  if (getCurrentScope()) onScopeDispose(off)
  return off
}

/** Calls all listeners of an event, in the order of their registration. If one throws, the error is reported and the others still run. */
export function broadcast<Name extends keyof Events>(name: Name, ...[payload]: Payload<Name>) {
  for (const listener of listenersOf(name)) {
    try {
      listener(payload as never)
    } catch (failure) {
      reportException(failure)
    }
  }
}

/** Returns whether an event has a listener; buttons and tiles without one are not drawn. Reactive. */
export const hasListener = (name: string) => !!listeners.get(name)?.length

/** The events that the server may name in dashboard tiles and attention entries. */
const raisable = [
  'alert', 'aside-new-estimate', 'aside-new-invoice', 'aside-new-job', 'business-changed', 'chat', 'close-all', 'confirm',
  'confirm-delete', 'copy-project', 'error', 'find-near-you', 'forbidden', 'left-menu', 'new-bid-response', 'new-custom-item', 'new-estimate', 'new-expense', 'new-form',
  'new-income', 'new-invoice', 'new-job', 'new-material-list', 'new-mileage', 'new-project', 'new-request', 'new-schedule',
  'new-timesheet', 'open-focus-list', 'open-form', 'open-showroom', 'refresh', 'refresh-focused', 'reload-profile', 'return-url',
  'scroll-disabled', 'sel-location', 'share-url', 'show-agenda-event', 'show-business-wizard', 'show-calculator',
  'show-create-account', 'show-log-in', 'show-picture-viewer', 'show-share', 'show-work-log', 'simple-input', 'toast',
  'toggle-calc', 'trigger-app-review',
]

/** Like broadcast, for event names that are not known at compile time. */
export function raise(name: string, payload?: unknown) {
  if (raisable.includes(name)) broadcast(name as keyof Events, payload as never)
  else console.error(`Unknown event: ${name}`)
}
