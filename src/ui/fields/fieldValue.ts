type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement

/** What a field holds, as text; a ticked box is "true". */
export const fieldValue = (field: Field): string =>
  field instanceof HTMLInputElement && (field.type === 'checkbox' || field.type === 'radio')
    ? String(field.checked)
    : field.value
