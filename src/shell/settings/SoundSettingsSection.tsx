import { Volume2 } from 'lucide-react'
import { requestSound, unlockAudio } from '../../sounds/player'
import type { SoundName } from '../../sounds/recipes'
import { SoundSettingsStore } from '../../state/soundSettings'
import { FeatureExplainer } from '../../ui/FeatureExplainer'
import { SettingsRow, SettingsSection, SettingsSwitch } from '../../ui/settingsBlocks'

const SOUND_CUES: [SoundName, string][] = [
  ['click', 'ضغطة'],
  ['typing', 'كتابة'],
  ['open', 'فتح'],
  ['close', 'إغلاق'],
  ['success', 'نجاح'],
  ['warning', 'تنبيه'],
  ['error', 'خطأ'],
  ['scan', 'باركود'],
]

function tryOut(sound: SoundName) {
  unlockAudio()
  requestSound(sound)
}

export function SoundSettingsSection() {
  const { enabled, typing, volume, update } = SoundSettingsStore()
  return (
    <SettingsSection title="أصوات الواجهة" icon={Volume2}>
      <SettingsRow
        title="أصوات الضغط والحركات"
        hint="أصوات قصيرة وناعمة للضغط والفتح والإغلاق ونتائج العمليات. تُحفظ على هذا الجهاز."
      >
        <SettingsSwitch label="أصوات الواجهة" on={enabled} onChange={(on) => update({ enabled: on })} />
      </SettingsRow>
      <SettingsRow title="صوت الكتابة" hint="نقرة خفيفة للحروف والمسح. تقدر تكتم الكتابة وحدها وتبقي بقية الأصوات.">
        <SettingsSwitch label="صوت الكتابة" on={typing} disabled={!enabled} onChange={(on) => update({ typing: on })} />
      </SettingsRow>
      <SettingsRow title="مستوى الصوت" hint="الكتم يشمل أصوات الواجهة والباركود. مستوى صفر يكتم الصوت أيضاً.">
        <input
          type="range"
          dir="ltr"
          className="k-range"
          aria-label="مستوى صوت الواجهة"
          min={0}
          max={100}
          step={5}
          value={volume}
          disabled={!enabled}
          onChange={(event) => update({ volume: event.target.valueAsNumber })}
          onPointerUp={() => tryOut('click')}
        />
        <span className="k-ltr num min-w-[4ch]">{volume}%</span>
      </SettingsRow>
      <div className="k-set-row">
        <b>جرّب الأصوات</b>
        <FeatureExplainer
          label="شرح أصوات الواجهة"
          text="الأصوات خفيفة ومحلية وتعمل بدون إنترنت. صوت الكتابة أخف من الأزرار ويشمل الحروف والمسح؛ يُكتم أثناء دفعات الباركود السريعة ولا يسجل النص المكتوب. تقدر تطفي الكتابة وحدها. المرور بالمؤشر صامت، ورسائل النجاح والخطأ تبقى ظاهرة. كتم الواجهة يكتم كل الأصوات، وإعداد الباركود الخاص يقدر يوقف صوت المسح وحده."
        />
      </div>
      <div className="grid grid-cols-3 gap-2 pb-3">
        {SOUND_CUES.map(([sound, label]) => (
          <button
            key={sound}
            type="button"
            className="k-btn"
            aria-label={`تجربة صوت ${label}`}
            data-sound="off"
            disabled={!enabled || volume === 0 || (sound === 'typing' && !typing)}
            onClick={() => tryOut(sound)}
          >
            {label}
          </button>
        ))}
      </div>
    </SettingsSection>
  )
}
