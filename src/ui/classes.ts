/** Style classes joined by blanks; empty, false and missing parts are left out. */
export const joinClasses = (...parts: (string | false | null | undefined)[]): string => parts.filter(Boolean).join(' ')
