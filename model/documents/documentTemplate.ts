/** The print style of a document. */
export interface DocumentTemplate {
  hideItemQuantitiesAllowed?: boolean
  hideItemPricesAllowed?: boolean
}

/** Whether its lines may hide quantities or prices, so that there is something to choose. */
export const allowMoreOptions = (template: DocumentTemplate | null | undefined) =>
  !!(template?.hideItemQuantitiesAllowed || template?.hideItemPricesAllowed)
