import { useMutation } from '@tanstack/react-query'
import { FileSpreadsheet, FileText, LoaderCircle, Printer } from 'lucide-react'
import type { ReportExportRequest, ReportSection } from '../../../shared/reports'
import { type ReportFilter, type ReportOptions, reports } from '../../api/kestav/reports'
import { ConnectionStore } from '../../state/connection'
import { toast } from '../../state/toasts'
import { ActionMenu } from '../../ui/dialogs/ActionMenu'
import type { ReportView } from './ReportFilterBar'
import { SECTION_ICONS, SECTION_TITLES } from './reportSections'

const FORMATS = [
  { format: 'pdf', label: 'PDF', icon: FileText },
  { format: 'xlsx', label: 'Excel', icon: FileSpreadsheet },
  { format: 'print', label: 'طباعة', icon: Printer },
] as const

type ReportExportButtonsProps = {
  view: ReportView
  filter: ReportFilter
  /** Of the section shown. */
  options: ReportOptions
  sections: readonly ReportSection[]
  canExport: boolean
}

/** Hands out the section shown; from the dashboard, one that is chosen from a menu. */
export function ReportExportButtons({ view, filter, options, sections, canExport }: ReportExportButtonsProps) {
  const online = ConnectionStore((s) => s.status === 'online')
  const { mutate, isPending, variables } = useMutation({
    mutationFn: ({ section, format }: { section: ReportSection; format: ReportExportRequest['format'] }) =>
      reports.export(section, format, SECTION_TITLES[section], filter, section === view ? options : {}),
    onSuccess: (result) => {
      // Isolated, or the Arabic around it takes the path apart.
      if (result.saved) toast.success(`تم حفظ الملف: \u2066${result.path}\u2069`)
    },
    // The host says itself what is wrong.
    onError: (error) => toast.error(error.message),
  })
  const disabled = !online || isPending || !canExport
  return FORMATS.map(({ format, label, icon: FormatIcon }) => {
    const content = (
      <>
        {isPending && variables.format === format ? (
          <LoaderCircle className="i k-spin" />
        ) : (
          <FormatIcon className="i" />
        )}
        {label}
      </>
    )
    return view === 'dashboard' ? (
      <ActionMenu
        key={format}
        label={label}
        items={sections.map((section) => ({
          id: section,
          label: SECTION_TITLES[section],
          icon: SECTION_ICONS[section],
          onSelect: () => mutate({ section, format }),
        }))}
        trigger={(trigger) => (
          <button type="button" className="k-btn" disabled={disabled} {...trigger}>
            {content}
          </button>
        )}
      />
    ) : (
      <button
        key={format}
        type="button"
        className="k-btn"
        aria-label={`${label} — ${SECTION_TITLES[view]}`}
        disabled={disabled}
        onClick={() => mutate({ section: view, format })}
      >
        {content}
      </button>
    )
  })
}
