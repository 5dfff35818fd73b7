import { confirm } from '../dialogs/messages'
import { escapeMarkup } from '../texts/markup'
import { findText, res, sentence } from '../texts/texts'

export type StatusTexts = 'STATUS' | 'CLIENTSTATUS' | 'AGSTATUS'

/** Tells the status that somebody else has set, and asks whether it is changed all the same: nobody opens finished work by mistake. */
export const changeAllTheSame = (now: number, texts: StatusTexts = 'STATUS') => confirm({
  caption: res('QV.CONFIRM'), msg: sentence('BD.STATUSMEANWHILE', escapeMarkup(findText(`${texts}.${now}`) ?? '')),
  yesText: 'BD.CHANGE', noText: 'BD.KEEP',
})
