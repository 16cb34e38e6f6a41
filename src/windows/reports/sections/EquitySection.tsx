import type { ReactNode } from 'react'
import { joinClasses } from '../../../ui/classes'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { SectionPanel } from '../blocks/SectionPanel'
import { SummaryCards } from '../blocks/SummaryCards'
import type { SectionProps } from './sectionProps'

const sign = (amount: number) => (amount >= 0 ? 'good' : 'bad')

export function EquitySection({ data: { position, profit, bridge, cash, summary } }: SectionProps<'equity'>) {
  return (
    <>
      <SummaryCards
        items={[
          {
            label: 'حقوق الملكية (ما تملكه فعلاً)',
            value: position.equity,
            money: true,
            tone: sign(position.equity),
          },
          { label: 'إجمالي الأصول', value: position.total_assets, money: true },
          { label: 'إجمالي الالتزامات', value: position.total_liabilities, money: true },
          { label: 'صافي ربح الفترة', value: profit.net_profit, money: true, tone: sign(profit.net_profit) },
          { label: 'التغيّر في النقد', value: cash.net_change, money: true, tone: sign(cash.net_change) },
        ]}
      />
      <SectionPanel title="باختصار">
        <ul className="report-summary" aria-label="ملخص أين ذهبت الأرباح">
          {summary.map((text) => (
            <li key={text}>
              • <Sentence text={text} />
            </li>
          ))}
        </ul>
      </SectionPanel>
      <div className="report-pair">
        <SectionPanel title="ما تملكه الشركة وما عليها (الآن)">
          <Lines label="المركز المالي">
            <Heading className="k-good">الأصول — ما تملكه</Heading>
            {position.assets.map(({ key, label, amount }) => (
              <Line key={key} label={label} amount={amount} />
            ))}
            <Line strong label="إجمالي الأصول" amount={position.total_assets} />
            <Heading className="k-bad">الالتزامات — ما عليك</Heading>
            {position.liabilities.map(({ key, label, amount }) => (
              <Line key={key} label={label} amount={amount} />
            ))}
            <Line strong label="إجمالي الالتزامات" amount={position.total_liabilities} />
            <Line strong label="= حقوق الملكية (الأصول − الالتزامات)" amount={position.equity} />
          </Lines>
          <p className="report-note">{position.note}</p>
        </SectionPanel>
        <SectionPanel title="أين ذهب ربح هذه الفترة">
          <Lines label="أين ذهب الربح">
            <Line strong label="صافي ربح الفترة" amount={profit.net_profit} />
            {bridge
              .filter(({ amount }) => amount !== 0)
              .map(({ key, label, amount }) => (
                <Line
                  key={key}
                  label={`${amount < 0 ? '−' : '+'} ${label}`}
                  amount={amount}
                  className={`k-${sign(amount)}`}
                />
              ))}
            <Line strong label="= التغيّر الفعلي في النقد (الصناديق والبنوك)" amount={cash.net_change} />
          </Lines>
          <p className="report-note">
            «−» يعني أن هذا الجزء من الربح لم يبقَ نقداً (صار مخزوناً أو ديناً عند الزبائن أو سُحب)، و«+» يعني نقداً دخل من
            غير ربح الفترة. البنود تُغلق تماماً على حركة الخزينة الفعلية: من <Money exact amount={cash.opening} /> إلى{' '}
            <Money exact amount={cash.closing} />.
          </p>
        </SectionPanel>
      </div>
    </>
  )
}

const Lines = ({ label, children }: { label: string; children: ReactNode }) => (
  <table className="report-statement" aria-label={label}>
    <tbody>{children}</tbody>
  </table>
)

const Heading = ({ className, children }: { className: string; children: string }) => (
  <tr>
    <th colSpan={2} className={className}>
      {children}
    </th>
  </tr>
)

type LineProps = { label: string; amount: number; strong?: boolean /** Of the label. */; className?: string }

const Line = ({ label, amount, strong, className }: LineProps) => (
  <tr className={joinClasses(strong && 'strong')}>
    <td className={className}>{label}</td>
    <td>
      <Money exact amount={amount} />
    </td>
  </tr>
)
