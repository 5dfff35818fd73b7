import type { ProjectListEntry } from '../../model/documents/project'

/** Returns whether a list of documents needs a column for pictures. Lists without that column get the class "no-pictures". */
export const hasPictures = (entries?: Pick<ProjectListEntry, 'image'>[]) => !!entries?.some(({ image }) => image?.imageId || image?.scrubId)
