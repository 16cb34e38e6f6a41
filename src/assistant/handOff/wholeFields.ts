import { DRAFT_REFUSAL, type DraftFields } from '../../navigation/assistantDrafts'

const AMOUNTS = ['buyPrice', 'salePrice', 'amount', 'unitCost']

/** Forms, cart and invoice hold whole dinars and whole pieces. */
export function wholeFields<Fields extends DraftFields>(fields: Fields): Fields {
  const round = (record: object) =>
    Object.fromEntries(
      Object.entries(record).map(([name, value]): [string, unknown] => {
        if (name === 'quantity' && !Number.isInteger(value)) throw new Error(DRAFT_REFUSAL)
        if (Array.isArray(value)) return [name, value.map(round)]
        return [name, AMOUNTS.includes(name) && typeof value === 'number' ? Math.round(value) : value]
      }),
    )
  return round(fields) as Fields
}
