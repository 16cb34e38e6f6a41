import { Copy } from 'lucide-react'
import type { ReactNode } from 'react'
import type { LocalAssistantSettings } from '../../../shared/localAssistant'
import { toast } from '../../state/toasts'

const Code = ({ children }: { children: string }) => <code dir="ltr">{children}</code>

const OF_RUNTIME: Record<LocalAssistantSettings['provider'], { steps: ReactNode[]; commands: string }> = {
  ollama: {
    steps: [
      <>
        نزّل Ollama على جهاز يدعمه من <Code>ollama.com/download</Code> ثم شغّله.
      </>,
      'نزّل نموذج Instruct محلياً يدعم العربية والأدوات، واختر حجماً يناسب ذاكرة جهازك. نماذج الصور تحتاج دعم رؤية أيضاً.',
      <>
        تأكد من ظهور نماذجك بأمر <Code>ollama list</Code>. لتشغيل الخدمة عند الحاجة استخدم <Code>ollama serve</Code>.
      </>,
    ],
    commands: 'ollama list\nollama serve',
  },
  lmstudio: {
    steps: [
      <>
        نزّل LM Studio على جهاز يدعمه من <Code>lmstudio.ai</Code>، ثم نزّل نموذجاً مناسباً وحمّله.
      </>,
      'افتح Developer، وشغّل Local Server على المنفذ 1234 أو منفذك المختار.',
      'استخدم معرّف النموذج الظاهر في الخادم. إذا فعّلت Authentication، أدخل رمزه في حقل رمز الوصول.',
    ],
    commands: 'lms server start --port 1234',
  },
}
const LAST_STEPS = [
  'اختر الخدمة والعنوان والمنفذ في كيستاف، واضغط فحص الاتصال، ثم اختر النموذج وفعّل المساعد واحفظ.',
  'اختبر استجابة النموذج. إذا فشلت الأدوات أو الصور، تحقق أن النموذج يدعمها. سياق 8192 نقطة بداية مناسبة للبحث؛ النماذج الأثقل تحتاج ذاكرة أكبر.',
  'للأجهزة القديمة يمكن تشغيل النموذج على جهاز متوافق داخل الشبكة، وتفعيل وصول الشبكة في الخدمة واستخدام عنوانه الداخلي هنا.',
]

/** How the user gets a model of his own to run. */
export function SetupSteps({ provider }: Pick<LocalAssistantSettings, 'provider'>) {
  const { steps, commands } = OF_RUNTIME[provider]
  async function copy() {
    try {
      await navigator.clipboard.writeText(commands)
      toast.success('تم النسخ')
    } catch {
      toast.error('تعذر النسخ؛ النص معروض للنسخ اليدوي')
    }
  }
  return (
    <>
      <ol className="assistant-steps">
        {[...steps, ...LAST_STEPS].map((step, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a fixed list
          <li key={index}>{step}</li>
        ))}
      </ol>
      <button type="button" className="k-btn sm my-2" onClick={() => void copy()}>
        <Copy className="i" />
        نسخ أوامر الفحص والتشغيل
      </button>
    </>
  )
}
