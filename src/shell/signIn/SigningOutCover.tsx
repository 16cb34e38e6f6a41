import { LoaderCircle } from 'lucide-react'
import { Overlay } from '../../ui/dialogs/Overlay'
import { Scrim } from '../../ui/dialogs/Scrim'
import { useKeyLayer } from '../../ui/keys/keyLayers'
import { SigningOutStore } from './useSignOut'

/** Over the whole page while the server is told of the sign-out: what is done meanwhile would be lost. */
export const SigningOutCover = () => SigningOutStore((s) => s.isSigningOut) && <Cover />

function Cover() {
  // Scanned codes and shortcuts, too.
  useKeyLayer('popover', true, () => 'taken')
  return (
    <Overlay>
      <Scrim onPress={() => {}}>
        <div role="dialog" aria-modal="true" aria-label="تسجيل الخروج" className="k-dialog ask w-auto">
          <p role="status" className="mt-0 flex items-center gap-2.5">
            <LoaderCircle className="i k-spin" />
            جارٍ تسجيل الخروج…
          </p>
        </div>
      </Scrim>
    </Overlay>
  )
}
