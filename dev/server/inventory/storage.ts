/*
 * Divides each branch's stock among named places and moves pieces between them by transfer
 * documents. The state sits in `storageOf`: the places, the transfers, and `held`, which counts
 * pieces per option and place. The main place is never counted there; `quantityAt` works it out as
 * what the branch quantity leaves over, and the handlers read stock through it. A transfer starts
 * as a draft that moves nothing, takes its pieces out of the source when sent, and puts them down
 * when received or cancelled. `branchPlaces`, `expectAtPlace` and `takeFromPlace` let other
 * modules take goods from a place.
 */
import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { itemsPage } from '../company/lists'
import { optionOf, optionQuantity } from '../company/products'
import type { Product, ProductOption } from '../company/records'
import { Table } from '../company/tables'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { id, key, requiredText, text } from '../http/input'
import { conflict, invalid } from '../http/refusal'
import { expectCurrent, revisionOf } from '../http/revisions'
import type { Group } from '../http/router'
import { costOf, findProducts } from '../products/products'

/** The places inside the branches. They divide a branch's stock; the branch as a whole holds what it held before. */
export const storage: Group = {
  data: {
    'GET /api/v1/desktop/stock-operations/storage/meta': ['can_manage_inventory', meta],
    'GET /api/v1/desktop/stock-operations/storage/stocks': ['can_manage_inventory', stocks],
    'GET /api/v1/desktop/stock-operations/storage/item': ['can_manage_inventory', item],
    'GET /api/v1/desktop/stock-operations/storage/transfers': ['can_manage_inventory', transfers],
    'GET /api/v1/desktop/stock-operations/storage/transfers/{id}': [
      'can_manage_inventory',
      (call) => transferDetail(call, storageOf(call.company).transfers.get(call.id())),
    ],
    'POST /api/v1/desktop/stock-operations/storage/locations': ['edit_current_stock', savePlace],
    'POST /api/v1/desktop/stock-operations/storage/locations/{id}': ['edit_current_stock', savePlace],
    'POST /api/v1/desktop/stock-operations/storage/transfers': ['edit_current_stock', createTransfer],
    'POST /api/v1/desktop/stock-operations/storage/transfers/{id}/{phase:send|receive|cancel}': [
      'edit_current_stock',
      changePhase,
    ],
  },
}

const KINDS = ['main', 'storage', 'sales', 'damaged', 'returns'] as const

/** A part of a branch. The branch's main place has no record: it holds whatever lies in no other place. */
interface Place {
  id: number
  branch_id: number
  /**
   * Unique within one branch only; `savePlace` accepts the same code in another branch.
   */
  code: string
  name: string
  kind: (typeof KINDS)[number]
  /**
   * An inactive place drops out of `branchPlaces` but is still listed by `meta`.
   */
  is_active: boolean
}

interface Transfer {
  id: number
  /**
   * Both ends lie in this branch: `createTransfer` refuses a place that belongs to another one.
   */
  branch_id: number
  /** null: the main place. */
  from: number | null
  to: number | null
  product_id: number
  /**
   * The option's name, not its id; the option is looked up again through `optionOf` each time the
   * transfer is shown or moved.
   */
  option: string
  quantity: number
  reason: string
  /**
   * Runs draft, sent, received. Cancelling is possible from draft or sent, and neither received
   * nor cancelled can be left again.
   */
  status: 'draft' | 'sent' | 'received' | 'cancelled'
  created_at: string
}

/**
 * Callers write straight into the tables and maps returned here, so they rely on getting the same
 * object back for the same company on every call.
 */
const storageOf = partOf((company) => {
  const places = new Table<Place>()
  /** Option → place → pieces. */
  const held = new Map<number, Map<number, number>>()
  const add = (code: string, name: string, kind: Place['kind']) =>
    places.add({ branch_id: 1, code, name, kind, is_active: true })
  const shelves = add('S-1', 'رفوف المعرض', 'sales')
  const back = add('B-1', 'المخزن الخلفي', 'storage')
  add('D-1', 'بضاعة تالفة', 'damaged')
  add('R-1', 'مرتجعات الزبائن', 'returns')
  for (const { options } of company.products.rows.slice(0, 200))
    for (const option of options) {
      // A third goes to the shelves, a third to the back store, and the rest stays in the main
      // place by not being recorded. With 10 pieces that is 3, 3 and 4; with fewer than 3 nothing
      // is recorded and the main place has them all.
      const third = Math.floor(optionQuantity(option, 1) / 3)
      if (!third) continue
      held.set(
        option.id,
        new Map([
          [shelves.id, third],
          [back.id, third],
        ]),
      )
    }
  return { places, held, transfers: new Table<Transfer>() }
})

/** Stands for a place that holds the pieces which have left one of the branch's places and not reached the other. */
const onTheWay = (branchId: number) => -branchId

/**
 * Changes only how the stock is divided, never the option's branch quantity. A null place needs no
 * entry: when pieces are added to or removed from another place of the branch, the main place's
 * remainder shifts by itself. Nothing here stops a count from going below zero, so callers check
 * the quantity first.
 */
function changeHeld(company: Company, placeId: number | null, option: ProductOption, change: number) {
  if (placeId === null) return
  const { held } = storageOf(company)
  const places = held.get(option.id) ?? new Map<number, number>()
  held.set(option.id, places.set(placeId, (places.get(placeId) ?? 0) + change))
}

/** Pieces at a place of the branch; null is the main place. */
function quantityAt(company: Company, branchId: number, placeId: number | null, option: ProductOption) {
  const { places, held } = storageOf(company)
  // Starts from the whole branch quantity and lets each recorded place claim its share in the
  // map's insertion order. With 5 pieces in the branch and 3 recorded at each of two places, the
  // first gets 3, the second 2 and the main place 0.
  let left = optionQuantity(option, branchId)
  // Sales take what lies nearest: when the main place is empty, the others give.
  for (const [at, pieces] of held.get(option.id) ?? []) {
    // One option's map mixes places of all branches, so those of other branches are skipped.
    // Pieces on the way within this branch do count, which keeps them out of the main place while
    // they travel.
    if (at !== onTheWay(branchId) && places.find(at)?.branch_id !== branchId) continue
    const there = Math.min(pieces, left)
    if (at === placeId) return there
    left -= there
  }
  // A place that was not met in the loop has no pieces of this option.
  return placeId === null ? left : 0
}

/** Where a sale line may take its goods from. */
export const branchPlaces = (company: Company, branchId: number) =>
  storageOf(company).places.rows.filter(
    (place) => place.branch_id === branchId && place.is_active && ['sales', 'storage'].includes(place.kind),
  )

/** Refuses what a place does not hold; afterwards `takeFromPlace` removes it there. */
export function expectAtPlace(
  company: Company,
  branchId: number,
  placeId: number,
  option: ProductOption,
  wanted: number,
) {
  if (quantityAt(company, branchId, placeId, option) < wanted)
    throw conflict(`الكمية في ${storageOf(company).places.get(placeId).name} لا تكفي.`)
}
/**
 * Does not check the quantity itself, so `expectAtPlace` has to pass first. A negative count would
 * make `quantityAt` credit extra pieces to the places after it.
 */
export const takeFromPlace = (company: Company, placeId: number, option: ProductOption, quantity: number) =>
  changeHeld(company, placeId, option, -quantity)

const showsCost = (call: Call) => call.can('view_financial')

function placeRecord(company: Company, place: Place) {
  return {
    ...place,
    key: `storage:${place.id}`,
    branch_name: company.branches.get(place.branch_id).name,
    revision: revisionOf(place),
  }
}

function meta(call: Call) {
  const { company } = call
  const branches = company.branches.rows.filter((branch) => branch.is_active && call.sees(branch.id))
  // The main place has no record, so one is made up for each branch, with a null id and revision.
  // The `branch:` and `storage:` prefixes keep the keys of the two sorts apart.
  const places = branches.flatMap((branch) => [
    {
      id: null,
      key: `branch:${branch.id}`,
      branch_id: branch.id,
      branch_name: branch.name,
      code: branch.code,
      name: 'الموقع الرئيسي',
      kind: 'main',
      is_active: true,
      revision: null,
    },
    ...storageOf(company)
      .places.rows.filter((place) => place.branch_id === branch.id)
      .map((place) => placeRecord(company, place)),
  ])
  return { places, can_edit: call.can('edit_current_stock'), show_cost: showsCost(call) }
}

function balance(call: Call, branchId: number, placeId: number | null, product: Product, option: ProductOption) {
  const { company } = call
  const quantity = quantityAt(company, branchId, placeId, option)
  // The null id finds no record and so counts as main. Damaged and returned goods show 0
  // available, yet stay fully movable so that they can be transferred out.
  const isForSale = !['damaged', 'returns'].includes(storageOf(company).places.find(placeId)?.kind ?? 'main')
  const record = {
    product_id: product.id,
    variant_name: option.name,
    location_id: placeId,
    quantity,
    available: isForSale ? quantity : 0,
    movable: quantity,
    basis_valid: true,
  }
  const cost = quantity * costOf(product, option)
  // The revision is taken from the record without its cost, so users with and without the
  // financial permission get the same one for the same stock. It changes with the quantity, which
  // lets `changePhase` notice stock that moved since the user looked.
  return { ...record, cost: showsCost(call) ? cost : null, revision: revisionOf([branchId, record]) }
}

/** The branch and place that a query names. */
function placeAsked(call: Call) {
  const branchId = call.company.branches.get(call.query.number('branch_id')).id
  const placeId = call.query.number('location_id')
  expectPlace(call.company, branchId, placeId)
  return { branchId, placeId }
}

/**
 * Null passes, since every branch has a main place.
 */
function expectPlace(company: Company, branchId: number, placeId: number | null) {
  if (placeId !== null && storageOf(company).places.get(placeId, 'الموقع غير موجود.').branch_id !== branchId)
    throw invalid('الموقع لا يعود لهذا الفرع.')
}

function stocks(call: Call) {
  const { company, query } = call
  const { branchId, placeId } = placeAsked(call)
  // Options with nothing at this place are dropped before paging, so they take up no room on a
  // page.
  const found = findProducts(company.products.rows, query.text('q')).flatMap((product) =>
    product.options
      .filter((option) => quantityAt(company, branchId, placeId, option) > 0)
      .map((option) => ({ product, option })),
  )
  return itemsPage(query, found, {
    show: ({ product, option }) => ({
      ...balance(call, branchId, placeId, product, option),
      id: option.id,
      name: product.name,
      sku: product.sku,
      barcode: product.barcode,
      image_url: option.image_url || product.image_url,
      model: product.brand,
      variant_id: option.name ? option.id : null,
      unit: product.unit,
    }),
  })
}

function item(call: Call) {
  const { branchId, placeId } = placeAsked(call)
  const product = call.company.products.get(call.query.number('product_id'))
  return balance(call, branchId, placeId, product, optionOf(product, call.query.text('variant_name')))
}

function transfers(call: Call) {
  const branchId = call.query.number('branch_id')
  const found = storageOf(call.company).transfers.rows.filter((transfer) => transfer.branch_id === branchId)
  // Reversed so that the transfers added last come first.
  return itemsPage(call.query, found.toReversed(), { show: (transfer) => transferRecord(call, transfer) })
}

function transferRecord(call: Call, transfer: Transfer) {
  const { company } = call
  // Takes out the three fields that leave under other names, so the spread below does not send
  // them twice.
  const { from, to, option: variant_name, ...fields } = transfer
  const product = company.products.get(transfer.product_id)
  const option = optionOf(product, variant_name)
  const nameOf = (placeId: number | null) => storageOf(company).places.find(placeId)?.name ?? 'الموقع الرئيسي'
  return {
    ...fields,
    number: `ST-${String(transfer.id).padStart(5, '0')}`,
    branch_name: company.branches.get(transfer.branch_id).name,
    from_location_id: from,
    to_location_id: to,
    from_name: nameOf(from),
    to_name: nameOf(to),
    product_name: product.name,
    sku: product.sku,
    image_url: option.image_url || product.image_url,
    variant_name,
    revision: revisionOf(transfer),
    cost: showsCost(call) ? transfer.quantity * costOf(product, option) : null,
  }
}

/**
 * The `can_` flags do more than steer the screen: `changePhase` reads them to decide whether a
 * step is allowed. The `source` balance supplies the revision that sending expects back.
 */
function transferDetail(call: Call, transfer: Transfer) {
  const { branch_id, from, status } = transfer
  const product = call.company.products.get(transfer.product_id)
  const mayAct = call.can('edit_current_stock')
  return {
    ...transferRecord(call, transfer),
    can_send: mayAct && status === 'draft',
    can_receive: mayAct && status === 'sent',
    can_cancel: mayAct && (status === 'draft' || status === 'sent'),
    source: balance(call, branch_id, from, product, optionOf(product, transfer.option)),
  }
}

const placeFields = z.object({
  operation_id: key,
  branch_id: id,
  code: requiredText('أدخل رمز الموقع.'),
  name: requiredText('أدخل اسم الموقع.'),
  kind: z.enum(KINDS),
  is_active: z.boolean(),
  revision: z.string().nullish(),
})

function savePlace(call: Call) {
  const { company, request } = call
  const { operation_id, revision, ...fields } = call.read(placeFields)
  return call.once(operation_id, [request.path, request.body], () => {
    const { places, held, transfers } = storageOf(company)
    // Both routes land here; the path without an id creates a place, the other edits one.
    const edited = request.path.endsWith('/locations') ? undefined : places.get(call.id())
    if (edited) expectCurrent(revision, revisionOf(edited))
    company.branches.get(fields.branch_id)
    // The edited place is left out of the comparison, so it can be saved with its code unchanged.
    // Inactive places still occupy their codes.
    const isTaken = (place: Place) =>
      place !== edited && place.branch_id === fields.branch_id && place.code === fields.code
    if (places.rows.some(isTaken)) throw conflict('رمز الموقع مستخدم في هذا الفرع.')
    // Renaming an active place passes freely. Switching it off or changing its kind needs it empty
    // of every option and named by no draft or sent transfer, at either end, as such a transfer
    // could still bring pieces to it or back to it.
    if (edited && (!fields.is_active || fields.kind !== edited.kind)) {
      const isFull = [...held.values()].some((places) => (places.get(edited.id) ?? 0) > 0)
      const isWaiting = transfers.rows.some(
        ({ status, from, to }) => ['draft', 'sent'].includes(status) && [from, to].includes(edited.id),
      )
      if (isFull || isWaiting) throw conflict('انقل بضاعة الموقع وأكمل تحويلاته قبل إيقافه أو تغيير نوعه.')
    }
    // Edits the stored row in place, so its id and the transfers pointing to it stay valid.
    const place = edited ? Object.assign(edited, fields) : places.add(fields)
    return { id: place.id, type: 'storage_location', location: placeRecord(company, place) }
  })
}

const transferFields = z.object({
  operation_id: key,
  branch_id: id,
  product_id: id,
  variant_name: text,
  quantity: z.int().min(1),
  from_location_id: id.nullable(),
  to_location_id: id.nullable(),
  reason: requiredText('اكتب سبب التحويل.'),
})

function createTransfer(call: Call) {
  const { company, request } = call
  const body = call.read(transferFields)
  return call.once(body.operation_id, [request.path, request.body], () => {
    const { branch_id, from_location_id: from, to_location_id: to, quantity, reason, product_id } = body
    // Also refuses null on both sides, which would be main place to main place.
    if (from === to) throw invalid('اختر موقعين مختلفين.')
    expectPlace(company, branch_id, from)
    expectPlace(company, branch_id, to)
    const option = optionOf(company.products.get(product_id), body.variant_name)
    // A draft reserves nothing, so several drafts may count on the same pieces. The quantity is
    // therefore checked again on sending.
    if (quantityAt(company, branch_id, from, option) < quantity) throw conflict('الكمية أكبر من رصيد الموقع.')
    const transfer = storageOf(company).transfers.add({
      branch_id,
      from,
      to,
      product_id,
      option: option.name,
      quantity,
      reason,
      status: 'draft',
      created_at: timestamp(company.now()),
    })
    return { id: transfer.id, type: 'storage_transfer', document: transferDetail(call, transfer) }
  })
}

function changePhase(call: Call) {
  const { company, request } = call
  const { operation_id, revision, source_revision } = call.read(
    z.object({ operation_id: key, revision: z.string(), source_revision: z.string().optional() }),
  )
  return call.once(operation_id, [request.path, request.body], () => {
    const transfer = storageOf(company).transfers.get(call.id())
    // The route pattern admits only these three words, which is what makes the cast hold.
    const phase = call.word('phase') as 'send' | 'receive' | 'cancel'
    expectCurrent(revision, revisionOf(transfer))
    // Taken before anything moves, so the flags and the source balance below describe the state
    // the user is acting on.
    const detail = transferDetail(call, transfer)
    if (!detail[`can_${phase}`]) throw conflict('حالة السند لا تسمح بهذا الإجراء.')
    const { quantity, from, to, status } = transfer
    const way = onTheWay(transfer.branch_id)
    const option = optionOf(company.products.get(transfer.product_id), transfer.option)
    if (phase === 'send') {
      // Only sending compares the source balance, because receiving and cancelling take their
      // pieces from those on the way.
      expectCurrent(source_revision, detail.source.revision)
      if (detail.source.movable < quantity) throw conflict('الكمية أكبر من رصيد الموقع.')
      // Sending 2 of 5 pieces leaves 3 at the source and 2 on the way. From the main place the
      // first call does nothing, and its remainder falls by 2 because the pieces on the way grow.
      changeHeld(company, from, option, -quantity)
      changeHeld(company, way, option, quantity)
    } else if (status === 'sent') {
      // Only a sent transfer has pieces on the way: receiving puts them at the target, cancelling
      // returns them to the source. A cancelled draft skips this, having moved nothing.
      changeHeld(company, way, option, -quantity)
      changeHeld(company, phase === 'receive' ? to : from, option, quantity)
    }
    transfer.status = phase === 'send' ? 'sent' : phase === 'receive' ? 'received' : 'cancelled'
    // Built afresh after the status change, so the answer carries the new flags, balance and
    // revision.
    return { id: transfer.id, type: 'storage_transfer', document: transferDetail(call, transfer) }
  })
}
