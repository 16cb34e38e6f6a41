import { ClipboardList, ExternalLink, Pause, Play, Plus, RefreshCw } from 'lucide-react'
import type { AuditSession } from '../../../../shared/inventoryAudit'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { IconButton } from '../../../ui/IconButton'
import { pressedOnce } from '../../../ui/keys/pressedOnce'
import { StatusPill } from '../../../ui/StatusPill'
import { AUDIT_STATUS_LABELS, auditStatusTone } from './auditWords'

export type AuditView = 'count' | 'history'

type AuditHeaderProps = {
  session: AuditSession | undefined
  view: AuditView
  canCount: boolean
  /** Something runs, or its end is not known. */
  locked: boolean
  cardOpen: boolean
  /** The server is there and this device keeps nothing of the session for it. */
  settled: boolean
  onLink?: () => void
  onPause: (action: 'pause' | 'resume') => void
  onHistory: () => void
  onNew: () => void
  onRefresh: () => void
}

export function AuditHeader(props: AuditHeaderProps) {
  const { session, view, canCount, locked, cardOpen, settled } = props
  const held = locked || cardOpen
  const pauses = session?.status === 'counting' ? 'pause' : session?.status === 'paused' ? 'resume' : null
  return (
    <header className="flex flex-none flex-wrap items-center gap-2">
      <div className="min-w-max flex-1">
        <h2 className="flex items-center gap-2 text-lg font-bold">
          جرد المخزون
          <FeatureExplainer
            label="شرح الجرد"
            text="العد يسجل الموجود الفعلي فقط. المخزون يتغير بعد مراجعة السبب واعتماد الجلسة وترحيلها بصلاحية مستقلة. الصنف غير المجرد لا يحتسب صفراً."
          />
        </h2>
        {session && (
          <p className="k-soft flex items-center gap-2 whitespace-nowrap">
            <span className="k-cut max-w-56" title={session.created_by_name}>
              <bdi dir="ltr">{session.number}</bdi> · {session.created_by_name}
            </span>
            <StatusPill label={AUDIT_STATUS_LABELS[session.status]} tone={auditStatusTone(session.status)} />
          </p>
        )}
      </div>
      <button type="button" className="k-btn quiet" disabled={!props.onLink} onClick={props.onLink}>
        <ExternalLink className="i flip" />
        رابط الموقع
      </button>
      {pauses && view === 'count' && canCount && (
        <button
          type="button"
          className="k-btn"
          // Paused by somebody else, the session goes on with the count that is open here.
          disabled={(pauses === 'pause' ? held : locked) || !settled}
          onClick={pressedOnce(() => props.onPause(pauses))}
        >
          {pauses === 'pause' ? <Pause className="i" /> : <Play className="i flip" />}
          {pauses === 'pause' ? 'إيقاف مؤقت' : 'استئناف الجرد'}
        </button>
      )}
      {session && (
        <FeatureExplainer
          label="شرح حفظ واستئناف الجلسة"
          text="كل عدد محفوظ يبقى في سجل الجرد؛ افتح الجلسة لاحقاً لتعديله أثناء العد. الإيقاف المؤقت يمنع الإدخال ويحفظ الأعداد، ويحتاج اتصالاً ومزامنة الإدخالات أولاً. لقطات Offline القديمة تحتاج تنزيل جديد بعد الاستئناف. بعد الإرسال للمراجعة، يعيد المسؤول فتح العد مع سبب؛ وبعد الترحيل يصبح السجل للعرض فقط."
        />
      )}
      <button
        type="button"
        className="k-btn"
        aria-pressed={view === 'history'}
        disabled={held}
        onClick={props.onHistory}
      >
        <ClipboardList className="i flip" />
        سجل الجرد
      </button>
      {canCount && (
        <button type="button" className="k-btn primary" disabled={held} onClick={props.onNew}>
          <Plus className="i" />
          جلسة جديدة
        </button>
      )}
      <IconButton label="تحديث الجرد" disabled={locked} onClick={props.onRefresh}>
        <RefreshCw className="i" />
      </IconButton>
    </header>
  )
}
