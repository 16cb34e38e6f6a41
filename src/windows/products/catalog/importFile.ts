const IMPORT_TYPES: Partial<Record<string, string>> = {
  csv: 'text/csv',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
}

/** The type of a supplier's list, by its name: systems without a spreadsheet program don't know it. */
export const importType = (filename: string): string | undefined =>
  IMPORT_TYPES[filename.slice(filename.lastIndexOf('.') + 1).toLowerCase()]
