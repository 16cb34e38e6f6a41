// What an element says of the work within it, to be spread into its attributes: <div {...NO_DRAFT}>.

/** The fields in here hold nothing that could be lost: searches, filters, settings that take effect at once. */
export const NO_DRAFT = { 'data-nontransactional': '' }

/** Closing this would lose something, though no field in it has changed: the lines of a sale, chosen goods. */
export const UNSAVED_WORK = { 'data-unsaved-work': '' }

/** A form without a `<form>`: what is saved from within counts as saved in here, and nowhere else. */
export const DRAFT_SCOPE = { 'data-draft-scope': '' }

/** What stands here belongs to the branch, which can't be changed before it is finished. */
export const KEEPS_BRANCH = { 'data-keeps-branch': '' }

/** The same, but only once something has been entered. */
export const KEEPS_BRANCH_ONCE_TYPED = { 'data-keeps-branch': 'typed' }

/** Buttons that no toast and no guide may cover. */
export const KEEP_CLEAR = { 'data-keep-clear': '' }

/** Finds the elements that carry a mark, in whatever form unless it names one. */
export const selectorOf = (mark: Record<`data-${string}`, string>): string =>
  Object.entries(mark)
    .map(([name, form]) => (form ? `[${name}="${form}"]` : `[${name}]`))
    .join('')
