import { markRaw, type Component } from 'vue'
import { coverPage } from '../navigation/coverPage'
import { on } from '../events'
import { nextLayer } from './layers'
import { pageState } from '../pageState'
import { getMessageFromRes } from '../http/serverErrorText'
import { escapeMarkup } from '../texts/markup'
import { res, textOr } from '../texts/texts'

/** Messages are formatting markup: put names of users into escapeMarkup. Buttons take a text or its key. */
interface AlertRequest {
  caption?: string
  msg?: string
  /** More content under the message. */
  dynamic?: Component
}

interface ErrorRequest extends AlertRequest {
  /** The failed answer; its message is shown when msg is absent. */
  res?: unknown
  onRetry?: () => void
  /** It is put away. */
  onGiveUp?: () => void
}

interface ConfirmRequest {
  caption?: string
  msg?: string
  yesText?: string
  noText?: string
  yes2Text?: string
  yes?: () => void
  no?: () => void
  yes2?: () => void
  /** Yes can't be undone. */
  danger?: boolean
  /** Yes is the safe answer, and the main button; putting the question away still means no. */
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
    'error': ErrorRequest
    'confirm': ConfirmRequest
    'confirm-delete': DeleteRequest
    'simple-input': InputRequest
    'forbidden': { businessLeft?: boolean, errorMsg?: string } | undefined
  }
}

export interface Popup {
  caption: string
  msg?: string
  dynamic?: Component
  /** Shows a line to type in. */
  asksInput?: boolean
  /** The last one is the safe answer, and the main button. */
  buttons: { text: string, act?: () => void, danger?: boolean }[]
  /** The close mark and the step back. */
  close?: () => void
  /** Runs last, also when nobody answered: another message or page took its place. */
  ended?: () => void
}

/** The one message in front of everything; a second replaces the first. */
export const popup = pageState(() => ({ shown: undefined as Popup | undefined, layer: 0, input: '' }))

let uncover = () => {}

function showPopup(shown: Popup) {
  if (popup.shown) popup.shown.ended?.()
  else uncover = coverPage(() => endPopup(popup.shown?.close))
  Object.assign(popup, { shown: markRaw(shown), layer: nextLayer(), input: '' })
}

/** Closes the message, then acts: the action may show the next one. */
export function endPopup(act?: () => void) {
  if (!popup.shown) return
  const { ended } = popup.shown
  popup.shown = undefined
  uncover()
  act?.()
  ended?.()
}

/** Tells something; done when it is put away. */
export const alert = ({ caption = res('BD'), msg, dynamic }: AlertRequest = {}) =>
  new Promise<void>((done) => showPopup({ caption, msg, dynamic, buttons: [{ text: res('QV.OK') }], ended: done }))

/** What went wrong, in words; nothing for a refused sign-in, which asks by itself. */
export function error({ res: failure, msg, onRetry, onGiveUp, dynamic }: ErrorRequest = {}) {
  if ((failure as { status?: number } | undefined)?.status === 401) return onGiveUp?.()
  const caption = res('ERROR.CAPTION')
  const text = msg ?? (failure ? getMessageFromRes(failure) : caption)
  setTimeout(async () => {
    const again = onRetry
      ? await confirm({ caption, msg: text, yesText: 'BD.RETRY', noText: 'QV.CANCEL', yes: onRetry })
      : await alert({ caption, msg: text, dynamic })
    if (!again) onGiveUp?.()
  })
}

/** A question; true for yes. The safe answer, no, is the main button, and what closing it means. */
export function confirm(request: ConfirmRequest = {}) {
  const { caption = '', msg, yesText = 'QV.YES', noText = 'QV.NO', yes2Text, yes, no, yes2, danger, yesIsSafe } = request
  return new Promise<boolean>((answer) => {
    const answers = [{ text: textOr(yesText), act() { answer(true); yes?.() }, danger }, { text: textOr(noText), act: no }]
    showPopup({
      caption,
      msg,
      buttons: [...yes2Text ? [{ text: textOr(yes2Text), act: yes2 }] : [], ...yesIsSafe ? answers.reverse() : answers],
      close: no,
      ended: () => answer(false),
    })
  })
}

/** Asks before unsaved changes are lost: beforeLeave: () => !isChanged || quitPageConfirm() */
export const quitPageConfirm = () =>
  confirm({ caption: res('QV.CONFIRM'), msg: res('BD.CHANGECONFIRM'), yesText: 'BD.LEAVE', noText: 'BD.STAY' })

/** The question before something that has a name is deleted. */
export const deleteQuestion = (name?: string | null) => res('QV.DELETECONFIRM1') + escapeMarkup(name || '') + res('QV.DELETECONFIRM2')

/** Asks before something is deleted: if (await confirmDelete({ confirmMsg: deleteQuestion(name) })) ... */
export const confirmDelete = ({ caption = res('QV.DELETE'), confirmMsg, confirmText = 'QV.DELETE' }: DeleteRequest = {}) =>
  confirm({ caption, msg: confirmMsg, yesText: confirmText, noText: 'QV.CANCEL', danger: true })

/** Asks for one text of up to 512 characters; answers none when the user puts the question away. */
export const simpleInput = ({ caption = '', msg }: InputRequest = {}) => new Promise<string | undefined>((answer) => showPopup({
  caption,
  msg,
  asksInput: true,
  buttons: [{ text: res('QV.CANCEL') }, { text: res('QV.OK'), act: () => answer(popup.input) }],
  ended: () => answer(undefined),
}))

on('alert', alert)
on('error', error)
on('confirm', confirm)
on('confirm-delete', confirmDelete)
on('simple-input', simpleInput)
on('forbidden', () => alert({ caption: res('ALERT.FORBIDDEN'), msg: res('ALERT.FORBIDDENMSG') }))
on('close-all', () => endPopup())
