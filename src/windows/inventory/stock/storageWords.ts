import type { StoragePhase } from '../../../api/kestav/stockStorage'
import type { StoragePlaceKind, StorageTransfer } from '../../../api/kestav/storageRecords'
import type { Tone } from '../../../ui/tones'

export const STORAGE_KIND_LABELS: Record<StoragePlaceKind, string> = {
  main: 'أساسي',
  storage: 'تخزين',
  sales: 'بيع',
  damaged: 'تالف',
  returns: 'رواجع للمراجعة',
}

export const STORAGE_TRANSFER_STATES: Record<StorageTransfer['status'], { label: string; tone: Tone }> = {
  draft: { label: 'مسودة', tone: 'azure' },
  sent: { label: 'قيد النقل', tone: 'warning' },
  received: { label: 'مستلم', tone: 'success' },
  cancelled: { label: 'ملغى', tone: 'danger' },
}

/** In the order in which a transfer offers them. */
export const STORAGE_PHASES: readonly StoragePhase[] = ['send', 'receive', 'cancel']
export const STORAGE_PHASE_LABELS: Record<StoragePhase, string> = { send: 'إرسال', receive: 'استلام', cancel: 'إلغاء' }

export const optionOrNone = (name: string): string => name || 'بدون خيارات'
