import { FileText, ImagePlus, Mic, SendHorizontal, Square, X } from 'lucide-react'
import { type ChangeEvent, type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { NO_DRAFT } from '../../marks'
import { AssistantStore } from '../../navigation/assistantStore'
import { ShellPanelStore } from '../../state/shellPanels'
import { toast } from '../../state/toasts'
import { IconButton } from '../../ui/IconButton'
import { pressedOnce } from '../../ui/keys/pressedOnce'
import { arabicMessage } from '../arabicMessage'
import { askAssistant, cancelAssistant } from '../engine/askAssistant'
import { supplierInvoicePrompt } from '../engine/prompt'
import { prepareImage } from './prepareImage'
import { useDictation } from './useDictation'
import './composer.css'

const setPrompt = (prompt: string) => AssistantStore.setState({ prompt })

/** The question box: typed, dictated, or with a picture. */
export function AssistantComposer() {
  const prompt = AssistantStore((s) => s.prompt)
  const busy = AssistantStore((s) => s.busy)
  const settings = AssistantStore((s) => s.settings)
  /** A JPEG as base64 text. */
  const [image, setImage] = useState('')
  const [preparingImage, setPreparingImage] = useState(false)
  const chooser = useRef<HTMLInputElement>(null)
  const isGone = useIsGone()
  const { phase, dictate, stop } = useDictation(isGone, (text) => {
    const { prompt } = AssistantStore.getState()
    setPrompt(prompt ? `${prompt}\n${text}` : text)
  })
  const recording = phase === 'recording'
  const preparing = preparingImage || phase === 'preparing' || phase === 'starting'
  const occupied = busy || preparing || recording
  const field = useQuestionField(prompt, occupied)
  const { openAssistantSettings } = ShellPanelStore.getState()

  function send() {
    if (occupied || !prompt.trim()) return
    void askAssistant(prompt, image || undefined)
    setImage('')
  }
  function press(event: KeyboardEvent) {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    if (!event.repeat) send()
  }
  async function choose({ currentTarget }: ChangeEvent<HTMLInputElement>) {
    const file = currentTarget.files?.[0]
    // The same file can be chosen again.
    currentTarget.value = ''
    if (!file) return
    setPreparingImage(true)
    try {
      const prepared = await prepareImage(file)
      if (!isGone.current) setImage(prepared)
    } catch (error) {
      if (!isGone.current) toast.error(arabicMessage(error, 'تعذر تجهيز الصورة'))
    }
    setPreparingImage(false)
  }
  function pressMicrophone() {
    if (recording) stop()
    else if (settings.speech) void dictate()
    else openAssistantSettings()
  }

  return (
    <form
      className="assistant-composer"
      {...NO_DRAFT}
      onSubmit={(event) => {
        event.preventDefault()
        send()
      }}
    >
      {image && (
        <div className="attached">
          <img src={`data:image/jpeg;base64,${image}`} alt="الصورة المرفقة" />
          <div className="k-grow">
            <p>تُرسل للخدمة المحلية عند إرسال السؤال.</p>
            <button type="button" className="k-btn sm" onClick={() => setPrompt(supplierInvoicePrompt)}>
              <FileText className="i" />
              مسودة مشتريات من الفاتورة
            </button>
          </div>
          <IconButton label="إزالة الصورة" size="small" onClick={() => setImage('')}>
            <X className="i s" />
          </IconButton>
        </div>
      )}
      <textarea
        ref={field}
        // An empty field would take its placeholder for Latin text.
        dir={prompt ? 'auto' : 'rtl'}
        rows={2}
        maxLength={8_000}
        aria-label="سؤال مساعد كيستاف"
        placeholder={placeholderOf(recording, preparing)}
        value={prompt}
        disabled={occupied}
        onChange={(event) => setPrompt(event.target.value)}
        onKeyDown={press}
      />
      <input ref={chooser} type="file" hidden accept="image/png,image/jpeg,image/webp" onChange={choose} />
      <div className="k-toolbar">
        <button
          type="button"
          className="k-icon-btn"
          aria-label="إرفاق صورة للمساعد"
          title={settings.vision ? 'إرفاق صورة للنموذج المحلي' : 'فعّل نموذج رؤية من الإعدادات'}
          disabled={occupied}
          onClick={() => (settings.vision ? chooser.current?.click() : openAssistantSettings())}
        >
          <ImagePlus className="i" />
        </button>
        <IconButton
          label={recording ? 'إيقاف التسجيل' : 'تسجيل سؤال صوتي محلي'}
          className={recording ? 'is-recording' : undefined}
          disabled={busy || preparing}
          onClick={pressMicrophone}
        >
          {recording ? <Square className="i" /> : <Mic className="i" />}
        </IconButton>
        <small className="k-grow k-cut">{recording ? 'التسجيل محلي · أقصى مدة دقيقة' : modelLine(settings)}</small>
        {busy ? (
          <button
            type="button"
            className="k-btn"
            aria-label="إيقاف إجابة المساعد"
            onClick={pressedOnce(() => void cancelAssistant())}
          >
            <Square className="i" />
          </button>
        ) : (
          <button
            type="submit"
            className="k-btn primary"
            aria-label="إرسال سؤال المساعد"
            disabled={!prompt.trim() || occupied}
          >
            <SendHorizontal className="i flip" />
          </button>
        )}
      </div>
    </form>
  )
}

function placeholderOf(recording: boolean, preparing: boolean): string {
  if (recording) return 'جاري التسجيل… اضغط إيقاف'
  return preparing ? 'أجهّز الملف محلياً…' : 'اسأل، أو اطلب شرحاً أو تجهيز مسودة…'
}

function modelLine({ enabled, provider, model }: { enabled: boolean; provider: string; model: string }): string {
  if (!enabled) return 'الدليل جاهز · فعّل نموذجاً للأسئلة المفتوحة'
  return `${provider === 'ollama' ? 'Ollama' : 'LM Studio'} · ${model || 'اختر نموذجاً'}`
}

/** Set once the box has been taken away: what arrives later is for nobody. */
function useIsGone() {
  const isGone = useRef(false)
  useEffect(() => {
    isGone.current = false
    return () => {
      isGone.current = true
    }
  }, [])
  return isGone
}

/** Keeps the focus in the question: when the box appears, when a question is put into it, and after an answer. */
function useQuestionField(prompt: string, occupied: boolean) {
  const field = useRef<HTMLTextAreaElement>(null)
  const seenPrompt = useRef<string>(null)
  useLayoutEffect(() => {
    const { current } = field
    const isNew = seenPrompt.current === null
    const isAsked = seenPrompt.current !== prompt
    seenPrompt.current = prompt
    const focused = document.activeElement
    if (!current || occupied || focused === current) return
    const isInPanel = focused?.closest('.kestav-assistant-panel') != null
    // The button that stopped the answer has just gone.
    const isLost = focused === document.body || focused?.matches(':disabled')
    // Who reads an answer's results is not called away from them.
    if (!isNew && !isLost && !(isAsked && isInPanel)) return
    current.focus()
    current.setSelectionRange(current.value.length, current.value.length)
  }, [prompt, occupied])
  return field
}
