import { Plus } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { PRICING_RULE_DEFAULTS, type PricingRule, type PricingRuleFields } from '../../../../api/kestav/pricing'
import { useLeaveQuestion } from '../../../../ui/dialogs/useLeaveQuestion'
import { intoView } from '../../../../ui/intoView'
import { useRead } from '../../../../ui/lists/useRead'
import { PanelCard } from '../../../../ui/PanelCard'
import { ReadState } from '../../ReadState'
import { PanelStack } from '../PanelStack'
import { Percent } from '../Percent'
import { MarginRuleEditor } from './MarginRuleEditor'
import { PricingScopeLabels } from './pricingWords'
import { rulesQuery } from './queries'

export function MarginRules({ enabled }: { enabled: boolean }) {
  const read = useRead({ ...rulesQuery, enabled })
  const rules = read.data
  const [editor, setEditor] = useState<{ rule: PricingRuleFields; opening: number } | null>(null)
  const openings = useRef(0)
  const place = useRef<HTMLDivElement>(null)
  const { leave, question } = useLeaveQuestion(place)
  // It opens above the list, whose end may have been in view.
  useEffect(() => {
    if (editor) intoView(place.current)
  }, [editor])
  const open = (rule: PricingRuleFields) => leave(() => setEditor({ rule, opening: ++openings.current }))
  return (
    <PanelStack>
      {question}
      {editor ? (
        <div ref={place}>
          <MarginRuleEditor
            key={editor.opening}
            rule={editor.rule}
            // A save may end when another rule is open by now.
            onClose={() => setEditor((now) => (now?.opening === editor.opening ? null : now))}
          />
        </div>
      ) : (
        <button type="button" className="k-btn primary self-start" onClick={() => open(PRICING_RULE_DEFAULTS)}>
          <Plus className="i" />
          قاعدة جديدة
        </button>
      )}
      <PanelCard title="قواعد الهامش">
        <ReadState read={read} />
        <ul aria-label="قواعد الهامش" className="-mx-4">
          {rules?.map((rule) => (
            <li key={rule.id} className="border-line border-t first:border-t-0">
              <button
                type="button"
                className="flex w-full items-center gap-3 px-4 py-2 text-start hover:bg-raised"
                onClick={() => open(rule)}
              >
                <RuleText rule={rule} />
              </button>
            </li>
          ))}
        </ul>
      </PanelCard>
    </PanelStack>
  )
}

const RuleText = ({ rule }: { rule: PricingRule }) => (
  <>
    <span className="k-grow">
      <b>
        {PricingScopeLabels[rule.scope]}
        {rule.scope_value && (
          <>
            : <bdi dir="rtl">{rule.scope_value}</bdi>
          </>
        )}
      </b>
      {' — هامش '}
      <Percent value={rule.target_margin_pct} />
      {' (الأدنى '}
      <Percent value={rule.minimum_margin_pct} />)
    </span>
    <span className="k-soft">
      {rule.automatic ? (
        <>
          تلقائي حتى <Percent value={rule.max_auto_change_pct} />
        </>
      ) : (
        'بالموافقة'
      )}
      {!rule.active && ' · متوقفة'}
    </span>
  </>
)
