import { pageCount } from './usePageInRange'

type ItemsReply<Row> = { items: Row[]; total: number; page: number; page_size: number }

/** A reply of `items` as `ListTable` takes it. */
export const listPage = <Row, Reply extends ItemsReply<Row>>({ items, ...reply }: Reply & ItemsReply<Row>) => ({
  ...reply,
  rows: items,
  total_pages: pageCount(reply.total, reply.page_size),
})
