/** What the product editor is opened for. */
export type ProductEditorTarget = { kind: 'create' } | { kind: 'edit'; id: number }
