import { reactive } from 'vue'
import type { Contract } from '../../model/documents/contract'
import type { Project } from '../../model/documents/project'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { changesSince } from '../core/records/changesSince'
import { recordOnce } from '../core/records/createOnce'
import type { ApiResponse } from '../core/http/http'
import { contractService } from './contractService'

/** Edits a contract of the business or, with `project`, the document's own copy of a contract. `done` is called after each change. */
export function contractEditor({ contract: given, project }: { contract?: Contract, project?: Project }, done: () => void) {
  const create = recordOnce<Contract>(contractService.saveContract, (contract) => contractService.saveContract(contract))
  const startOf = ({ id, name, contract, def }: Contract) => ({ id: id ?? undefined, name: name ?? '', contract: contract ?? '', def: !!def })
  let known = startOf(project ? { id: project.contractId, contract: project.contract } : given ?? {})
  let changes = changesSince(known)
  const editor = reactive({
    ...known,
    /** The contract of the document is still being loaded. */
    isLoading: false,
    /** For documents: this contract is new, begun with "+" in the list of contracts. */
    isNew: false,
  })

  /** Loads the name of the document's contract. The text stays that of the document, whatever the business has changed in its own. */
  async function load() {
    editor.isLoading = true
    try {
      const stored = await underWait(() => contractService.getContract(project!.contractId!))
      known = startOf({ ...stored, contract: project!.contract })
    } catch (failure) {
      if ((failure as ApiResponse).status !== 404) return showError(failure, { retry: load })
      // The contract was deleted. Saving creates a new one with this text.
      known.id = undefined
    }
    changes = changesSince(known)
    Object.assign(editor, known, { isLoading: false })
  }
  if (project?.contractId) load()

  async function save(def = editor.def) {
    const { id, name, contract } = editor
    const edited = { id, name, contract, def }
    const update = () => contractService.saveContract(edited, undefined, Object.keys(changes(edited)))
    try {
      const stored = await underWait(() => (id ? update() : create(edited)))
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
    /** Uses a contract of the business, or starts a new one. */
    choose(contract: Contract) {
      Object.assign(editor, startOf(contract), { isNew: !contract.id })
    },
    /** Removes the contract from the document. */
    hide() {
      Object.assign(project!, { contractId: null, contract: null })
      done()
    },
  })
}
