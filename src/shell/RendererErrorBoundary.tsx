import { RefreshCw, TriangleAlert } from 'lucide-react'
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { desktopBridge, isDesktop } from '../api/bridge'

/** Keeps a screen that cannot be drawn from taking the rest of the page with it. Only a reload leaves this view. */
export class RendererErrorBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error('[renderer] unexpected component failure', error, componentStack)
  }

  override render() {
    return this.state.failed ? <FailedScreen /> : this.props.children
  }
}

const FailedScreen = () => (
  <div className="k-state failed h-full" dir="rtl" role="alert">
    <TriangleAlert className="i" />
    <b>تعذّر عرض هذه الشاشة</b>
    <p className="max-w-[52ch]">
      العمليات المحفوظة محلياً تبقى في سجل المزامنة. أعد فتح الواجهة؛ راجع نتيجة أي عملية جارية قبل تكرارها.
    </p>
    <button type="button" className="k-btn" onClick={reopen}>
      <RefreshCw className="i" />
      إعادة فتح الواجهة
    </button>
  </div>
)

/** The host asks about unsaved work and waits for what it is still writing. */
function reopen() {
  const lifecycle = isDesktop() ? desktopBridge().lifecycle : undefined
  if (!lifecycle) location.reload()
  else lifecycle.reload().catch((error) => console.warn('[renderer] reload refused', error))
}
