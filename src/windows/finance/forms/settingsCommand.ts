import type { FinanceFields } from '../../../api/kestav/financeCommand'

export type SettingsCommand = { operation: string; fields: FinanceFields }

/** How a part of the settings sends: the drawer has one command at a time. */
export type SettingsPart = { disabled: boolean; onCommand: (command: SettingsCommand) => void }
