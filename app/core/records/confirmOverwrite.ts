import { confirm } from '../dialogs/messages'
import { escapeMarkup } from '../texts/markup'
import { findText, res, sentence } from '../texts/texts'

/**
 * Says that somebody else has changed the status to `now`, and asks whether to overwrite it. This avoids reopening finished work. `more` is
 * added to the question.
 */
export const confirmOverwrite = (now: number, texts: 'STATUS' | 'AGSTATUS' = 'STATUS', more = '') => confirm({
  caption: res('QV.CONFIRM'), msg: `${sentence('BD.STATUSMEANWHILE', escapeMarkup(findText(`${texts}.${now}`) ?? ''))} ${more}`.trim(),
  yesText: 'BD.CHANGE', noText: 'BD.KEEP',
})
