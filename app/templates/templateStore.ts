import type { CustomItem } from '../../model/documents/customItem'
import type { Project } from '../../model/documents/project'
import { createOnce } from '../core/records/createOnce'
import { productService } from '../products/productService'
import { projectService } from '../project/projectService'

/** Stores a template, and the item by which the catalogue finds it. Whoever tries again goes on with what exists already.
 *    const store = templateStore()
 *    await store(project, item) */
export function templateStore() {
  const [onceProject, onceItem] = [createOnce(), createOnce()]
  let isRetry = false

  /** A creation whose answer was lost has stored what was there then, so a retry saves what is there now. */
  async function store<Id>(id: Id | undefined, create: () => Promise<Id>, save: (id: Id) => Promise<unknown>) {
    const stored = id || await create()
    if (id || isRetry) await save(stored)
    return stored
  }

  return async (project: Project, item: CustomItem) => {
    try {
      project.id = await store(
        project.id,
        () => onceProject((requestKey) => projectService.createProject(project, { requestKey })).then(({ id }) => id),
        (id) => projectService.updateProject({ ...project, id }, ['name', 'description', 'design']),
      )
      const projectId = Number(project.id)
      const entry = { ...item, projectId, label: project.name, description: project.description?.slice(0, 2048) }
      item.customItemId = await store(
        item.customItemId,
        () => onceItem((requestKey) => productService.createCustomItem(entry, { projectId, requestKey }))
          .then(({ customItemId }) => customItemId),
        (customItemId) => productService.saveCustomItem({ ...entry, customItemId }, projectId),
      )
    } finally {
      isRetry = true
    }
  }
}
