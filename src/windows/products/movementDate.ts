import { parseDisplayTime } from '../../format'

/** DD/MM/YYYY by this computer's calendar; a text that is no date stays as it came. */
export function formatDateEnGb(text: string | null | undefined): string {
  if (!text) return ''
  return (
    parseDisplayTime(text)?.toLocaleDateString('en-GB', { day: '2-digit', month: '2-digit', year: 'numeric' }) ?? text
  )
}
