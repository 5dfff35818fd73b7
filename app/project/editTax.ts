import type { Tax } from '../../model/documents/tax'
import { taxValidator } from '../../model/documents/taxValidator'
import { deepClone } from '../../model/objects'
import { showDialog } from '../core/dialogs/dialogs'
import { quitPageConfirm } from '../core/dialogs/messages'
import { res } from '../core/texts/texts'
import TaxDialog from './TaxDialog.vue'
import TaxDialogFooter from './TaxDialogFooter.vue'

/** What becomes of the edited tax: new documents begin with it, too; the line follows the document again; it is kept. */
export type TaxAnswer = 'default' | 'reset' | 'save'

/** Edits a copy of the tax of a line or of the document. Answers nothing when it is closed, or saved without a change. */
export function editTax(tax: Tax | null | undefined, { isItem }: { isItem: boolean }) {
  return new Promise<{ tax: Tax, answer: TaxAnswer } | undefined>((done) => {
    const dialog = showDialog({
      title: res(isItem ? 'ITEMS.CUSTOMTAX' : 'ITEMS.TAX'),
      medium: true,
      model: {
        tax: deepClone(tax) ?? {},
        isModified: false,
        isItem,
        answer: (answer: TaxAnswer) =>
          done(answer === 'save' && !dialog.model.isModified ? undefined : { tax: taxValidator.validate(dialog.model.tax), answer }),
      },
      content: TaxDialog,
      footer: TaxDialogFooter,
      onClose() {
        if (!dialog.model.isModified) return true
        quitPageConfirm().then((leaves) => leaves && dialog.closeModal())
      },
      onClosed: () => done(undefined),
    })
  })
}
