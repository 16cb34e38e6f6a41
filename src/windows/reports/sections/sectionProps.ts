import type { ReportSection } from '../../../../shared/reports'
import type { ReportOptions, SectionReports } from '../../../api/kestav/reports'

/** What a section's view draws, and how its choices are made: they are laid over the ones made before. */
export type SectionProps<Section extends ReportSection> = {
  data: SectionReports[Section]
  options: ReportOptions
  setOptions: (options: ReportOptions) => void
}

/** For the tables of a section. */
export const turnPage = (setOptions: (options: ReportOptions) => void) => (page: number, pageSize: number) =>
  setOptions({ page, pageSize })
