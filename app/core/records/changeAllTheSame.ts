import { confirm } from '../dialogs/messages'
import { escapeMarkup } from '../texts/markup'
import { findText, res, sentence } from '../texts/texts'

export type StatusTexts = 'STATUS' | 'CLIENTSTATUS' | 'AGSTATUS'

/** Says that somebody else has changed the status to `now`, and asks whether to overwrite it. This avoids reopening finished work. */
export const changeAllTheSame = (now: number, texts: StatusTexts = 'STATUS') => confirm({
  caption: res('QV.CONFIRM'), msg: sentence('BD.STATUSMEANWHILE', escapeMarkup(findText(`${texts}.${now}`) ?? '')),
  yesText: 'BD.CHANGE', noText: 'BD.KEEP',
})
