import { attachmentsControl, type AttachmentOwner, type AttachmentsControl } from '../attachments/attachmentsControl'
import { analyticsService } from '../core/device/analytics'
import { askLazyDialog } from '../core/dialogs/lazyDialog'
import { showError } from '../core/dialogs/errors'
import { broadcast } from '../core/events'
import { res } from '../core/texts/texts'
import { addPromise } from './pendingWrites'
import type { DocumentView } from './projectBaseController'

/** Opens the dialog to add, change and remove the pictures and files of a document. */
export function showProjectImageSelector(control: AttachmentsControl, onClosed?: () => void) {
  analyticsService.sendEvent('show-project-image-selector', `projectId: ${control.owner.id}`)
  askLazyDialog(() => import('./ProjectImages.vue'), { title: res('MENU.IMAGES'), closeLabel: 'QV.OK', wide: true, props: { control } }).then(onClosed)
}

/** The pictures and files of a document: its page shows them, and a dialog changes them. */
export function documentPictures(view: DocumentView) {
  function owner(): AttachmentOwner {
    const project = view.project!
    project.images ??= []
    return { type: 'project', id: project.shareId || project.id!, name: project.name, images: project.images }
  }

  /** Runs before pictures change: makes the next version of a sent document, and saves a new document. False when the user cancels. */
  const beforeChange = async () => await view.base.enableEdition(view.base.ensureStored) && owner()
  const changing = attachmentsControl(owner, { beforeChange, addWrite: addPromise })

  /** Opens the dialog. A new document is saved first: it gets an address then, and a change of the address closes all dialogs. */
  async function select() {
    try {
      if (!await beforeChange()) return
      showProjectImageSelector(changing)
      // Loads the comments that colleagues have written meanwhile: a save replaces the whole comment.
      broadcast('seen-again')
    } catch (failure) {
      showError(failure, { retry: select })
    }
  }

  return {
    select,
    shown: attachmentsControl(owner, {
      // Also opens the dialog for a file: the document has no other button for it once it has an attachment.
      open(attachment) {
        if (view.base.isEditable()) select()
        else changing.view(attachment, true)
      },
    }),
  }
}
