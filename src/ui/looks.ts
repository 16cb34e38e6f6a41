/** The controls of filters and settings. */
export const FIELD_INPUT_CLASS = 'k-input'
/** The controls and buttons of form dialogs. */
export const FORM_INPUT_CLASS = 'k-input form'
export const PRIMARY_BUTTON_CLASS = 'k-btn form primary'
export const SECONDARY_BUTTON_CLASS = 'k-btn form'
