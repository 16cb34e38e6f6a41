import { type PurchaseSearchProduct, purchases } from '../../api/kestav/purchases'
import { toast } from '../../state/toasts'
import { failureMessage } from '../../ui/failures'

/** They outlive the editor: what was scanned belongs to the draft, whether its editor is open or not. */
const running = new Set<Promise<boolean>>()

/** Finds the one product that a scanned or typed code stands for. Gives whether it was found. */
export function lookUpProduct(
  code: string,
  { onFound, onSeveral }: { onFound: (product: PurchaseSearchProduct) => void; onSeveral: () => void },
): void {
  const lookup = find(code).then((product) => {
    running.delete(lookup)
    if (product) onFound(product)
    else if (product === null) onSeveral()
    return Boolean(product)
  })
  running.add(lookup)
}

/** Undefined: the search itself failed, which the user was told. */
async function find(code: string): Promise<PurchaseSearchProduct | null | undefined> {
  try {
    const found = await purchases.searchProducts(code)
    const [first] = found
    return first && (found.length === 1 || first.barcode === code) ? first : null
  } catch (error) {
    toast.error(failureMessage(error))
    return undefined
  }
}

/** Ends once every code has been looked up; false when one of them stood for no product. */
export async function lookupsDone(): Promise<boolean> {
  while (running.size > 0) if (!(await Promise.all(running)).every(Boolean)) return false
  return true
}
