import { reactive } from 'vue'
import type { Contract } from '../../model/documents/contract'
import type { Project } from '../../model/documents/project'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { createOnce } from '../core/records/createOnce'
import type { Answer } from '../core/http/http'
import { contractService } from './contractService'

/** Edits a contract of the business or, with a `project`, the one that the document holds a copy of. `done` hears of each change. */
export function contractEditor({ contract: given, project }: { contract?: Contract, project?: Project }, done: () => void) {
  const once = createOnce()
  const startOf = ({ id, name, contract, def }: Contract) => ({ id: id ?? undefined, name: name ?? '', contract: contract ?? '', def: !!def })
  let known = startOf(project ? { id: project.contractId, contract: project.contract } : given ?? {})
  const editor = reactive({
    ...known,
    /** The contract of the document is still on its way. */
    isLoading: false,
    /** Of a document: begun with "+" in the list of contracts. */
    isNew: false,
  })

  /** The document keeps its own text, whatever became of the stored one. */
  async function load() {
    editor.isLoading = true
    try {
      const stored = await underWait(() => contractService.getContract(project!.contractId!))
      known = startOf({ ...stored, contract: project!.contract })
    } catch (failure) {
      if ((failure as Answer).status !== 404) return showError(failure, { retry: load })
      // It was deleted: saving stores the text as a new one.
      known.id = undefined
    }
    Object.assign(editor, known, { isLoading: false })
  }
  if (project?.contractId) load()

  async function save(def = editor.def) {
    const { id, name, contract } = editor
    try {
      const stored = await underWait(() => once((requestKey) =>
        contractService.saveContract({ id, name, contract, def }, requestKey, project ? undefined : known)))
      if (project) Object.assign(project, { contractId: stored.id, contract })
      done()
    } catch (failure) {
      showError(failure, { retry: () => save(def) })
    }
  }

  async function remove() {
    try {
      await underWait(() => contractService.deleteContract(editor))
      done()
    } catch (failure) {
      showError(failure, { retry: remove })
    }
  }

  return Object.assign(editor, {
    save, remove,
    isOfDocument: !!project,
    isNamedHere: () => !project || editor.isNew,
    isModified: () => (['id', 'name', 'contract'] as const).some((field) => editor[field] !== known[field]),
    canDelete: () => !project && !!editor.id && !editor.def,
    /** Takes a contract of the business, or begins a new one. */
    choose(contract: Contract) {
      Object.assign(editor, startOf(contract), { isNew: !contract.id })
    },
    /** Takes the contract off the document. */
    hide() {
      Object.assign(project!, { contractId: null, contract: null })
      done()
    },
  })
}
