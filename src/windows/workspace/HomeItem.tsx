import { ChevronLeft } from 'lucide-react'
import { formatNumber } from '../../format'
import type { Icon } from '../../ui/icon'
import { Sentence } from '../../ui/Sentence'

type HomeItemProps = {
  icon: Icon
  title: string
  hint: string
  count?: number
  tone?: string
  onOpen: () => void
}

/** One line that leads somewhere. */
export const HomeItem = ({ icon: ItemIcon, title, hint, count, tone, onOpen }: HomeItemProps) => (
  <button type="button" className="k-item" data-tone={tone} onClick={onOpen}>
    <ItemIcon className="i" />
    <span className="k-grow">
      <b className="k-cut">
        <Sentence text={title} />
      </b>
      <small className="k-cut">
        <Sentence text={hint} />
      </small>
    </span>
    {count !== undefined && <span className="n">{formatNumber(count)}</span>}
    <ChevronLeft className="i" />
  </button>
)

/** "إدارة الطلبات #48213" */
export const withRecord = (title: string, { entityId }: { entityId?: number }) =>
  entityId === undefined ? title : `${title} #${entityId}`
