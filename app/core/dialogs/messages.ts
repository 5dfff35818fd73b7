import { markRaw, type Component } from 'vue'
import { coverPage } from '../navigation/coverPage'
import { on } from '../events'
import { nextLayer } from './layers'
import { pageState } from '../pageState'
import { escapeMarkup } from '../texts/markup'
import { res, textOr } from '../texts/texts'

/** In all requests below, `msg` can contain HTML: use escapeMarkup for names and other input. Texts of buttons can be keys. */
export interface AlertRequest {
  caption?: string
  msg?: string
  /** More content under the message. */
  dynamic?: Component
  /** The message tells about a failure. The next failure can replace it. */
  isFailure?: boolean
}

interface ConfirmRequest extends Omit<AlertRequest, 'dynamic'> {
  yesText?: string
  noText?: string
  yes2Text?: string
  yes?: () => void
  no?: () => void
  yes2?: () => void
  /** "Yes" can't be undone: its button is marked red. */
  danger?: boolean
  /** "Yes" is the safe answer, and therefore the main button. Closing the question still means "no". */
  yesIsSafe?: boolean
}

interface DeleteRequest {
  caption?: string
  confirmMsg?: string
  confirmText?: string
}

interface InputRequest {
  caption?: string
  msg?: string
}

declare module '../events' {
  interface Events {
    'alert': AlertRequest
    'confirm': ConfirmRequest
    'confirm-delete': DeleteRequest
    'simple-input': InputRequest
    'forbidden': { businessLeft?: boolean, errorMsg?: string } | undefined
  }
}

export interface Popup extends AlertRequest {
  caption: string
  /** Shows a text field. */
  asksInput?: boolean
  /** The last button is the main one, with the safe answer. */
  buttons: { text: string, act?: () => void, danger?: boolean }[]
  /** Called when the message is closed by the cross or a step back. */
  close?: () => void
  /** Always called last, also if another message or a new screen has replaced this message. */
  ended?: () => void
}

/** The message above everything else. There is only one: the next message replaces it. */
export const popup = pageState(() => ({ shown: undefined as Popup | undefined, layer: 0, input: '' }))

let uncover = () => {}

function showPopup(shown: Popup) {
  if (popup.shown) popup.shown.ended?.()
  else uncover = coverPage(() => endPopup(popup.shown?.close))
  Object.assign(popup, { shown: markRaw(shown), layer: nextLayer(), input: '' })
}

/** Closes the message, then runs the action, which can show the next message. */
export function endPopup(act?: () => void) {
  if (!popup.shown) return
  const { ended } = popup.shown
  popup.shown = undefined
  uncover()
  act?.()
  ended?.()
}

/** Shows a message. Resolves when it is closed. */
export const alert = ({ caption = res('BD'), msg, dynamic, isFailure }: AlertRequest = {}) =>
  new Promise<void>((done) => showPopup({ caption, msg, dynamic, isFailure, buttons: [{ text: res('QV.OK') }], ended: done }))

let typedAt = -Infinity
/** Notes that the user types, or enters a field to type soon. A click on a button ends that: its failure is shown at once. */
function noteTyping({ type, target }: Event) {
  if ((target as Element).matches?.('input, textarea, [contenteditable]')) typedAt = performance.now()
  else if (type === 'click') typedAt = -Infinity
}
for (const event of ['input', 'focusin', 'click']) globalThis.addEventListener?.(event, noteTyping, true)

/** Resolves when the user isn't typing and `isBusy` returns false. */
async function untilQuiet(isBusy: () => boolean) {
  const pause = (time: number) => new Promise((done) => setTimeout(done, time))
  await pause(0)
  while (performance.now() - typedAt < 1000 || isBusy()) await pause(200)
}

/**
 * Resolves when the user is neither typing nor answering a question. Messages that the user doesn't expect wait for this: they take the
 * focus, so that of 1250, only 12 would be in the field, and would replace the question right before "Delete" is pressed.
 */
export const readyForMessage = () => untilQuiet(() => !!popup.shown && !popup.shown.isFailure)

/** The same for a question that no click has caused. It doesn't replace a message about a failure either, whose "Retry" would be lost. */
export const readyForQuestion = () => untilQuiet(() => !!popup.shown)

/** Asks a question and resolves with true for "yes". The main button is "no", the safe answer; closing the question also means "no". */
export function confirm(request: ConfirmRequest = {}) {
  const { caption = '', msg, isFailure, yesText = 'QV.YES', noText = 'QV.NO', yes2Text, yes, no, yes2, danger, yesIsSafe } = request
  return new Promise<boolean>((answer) => {
    const answers = [{ text: textOr(yesText), act() { answer(true); yes?.() }, danger }, { text: textOr(noText), act: no }]
    showPopup({
      caption,
      msg,
      isFailure,
      buttons: [...yes2Text ? [{ text: textOr(yes2Text), act: yes2 }] : [], ...yesIsSafe ? answers.reverse() : answers],
      close: no,
      ended: () => answer(false),
    })
  })
}

/** Asks before unsaved changes are lost: beforeLeave: () => !isChanged || quitPageConfirm() */
export const quitPageConfirm = () =>
  confirm({ caption: res('QV.CONFIRM'), msg: res('BD.CHANGECONFIRM'), yesText: 'BD.LEAVE', noText: 'BD.STAY' })

/** Returns the question to ask before something with this name is deleted. */
export const deleteQuestion = (name?: string | null) => res('QV.DELETECONFIRM1') + escapeMarkup(name || '') + res('QV.DELETECONFIRM2')

/** Asks before something is deleted: if (await confirmDelete({ confirmMsg: deleteQuestion(name) })) ... */
export const confirmDelete = ({ caption = res('QV.DELETE'), confirmMsg, confirmText = 'QV.DELETE' }: DeleteRequest = {}) =>
  confirm({ caption, msg: confirmMsg, yesText: confirmText, noText: 'QV.CANCEL', danger: true })

/** Asks for a text of up to 512 characters. Resolves with undefined if the user cancels. */
export const simpleInput = ({ caption = '', msg }: InputRequest = {}) => new Promise<string | undefined>((answer) => showPopup({
  caption,
  msg,
  asksInput: true,
  buttons: [{ text: res('QV.CANCEL') }, { text: res('QV.OK'), act: () => answer(popup.input) }],
  ended: () => answer(undefined),
}))

on('alert', alert)
on('confirm', confirm)
on('confirm-delete', confirmDelete)
on('simple-input', simpleInput)
// If the refused request has a message of its own, such as "You no longer work for this business.", only that one stays.
on('forbidden', () => alert({ caption: res('ALERT.FORBIDDEN'), msg: res('ALERT.FORBIDDENMSG'), isFailure: true }))
on('close-all', () => endPopup())
