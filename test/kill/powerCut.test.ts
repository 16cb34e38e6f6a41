/*
 * Saves vouchers on a mounted disk image, copies the image after each confirmed save and looks for
 * the voucher in the copy's store. The application keeps running and its disk stays mounted
 * meanwhile, so a copy holds only what has got through to the image file.
 */
import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { expect, test, vi } from 'vitest'
import { OfflineDatabase } from '../../host/store/offlineDatabase'
import { TestEngine } from '../host/testEngine'

/*
 * By hand, as root:   POWER_CUTS=200 npx vitest run test/kill/powerCut
 *
 * The store lies on a file system of its own, in an image. Each time the user is told that something is saved, the image
 * is copied: that is what a power cut would leave. The copy must hold what was saved.
 */
const cuts = Number(process.env.POWER_CUTS ?? 0)

/**
 * Only makes the mount point and names the paths: the image comes from `newDisk`, or for the copy
 * from `cp`.
 */
function mountImage(folder: string, name: string): { image: string; place: string; unmount(): void } {
  const image = join(folder, `${name}.ext4`)
  const place = join(folder, name)
  mkdirSync(place)
  return { image, place, unmount: () => execFileSync('umount', [place]) }
}
const mount = ({ image, place }: { image: string; place: string }) =>
  execFileSync('mount', ['-o', 'loop', image, place])

function newDisk(folder: string) {
  const disk = mountImage(folder, 'disk')
  execFileSync('truncate', ['-s', '48M', disk.image])
  execFileSync('mkfs.ext4', ['-q', disk.image])
  mount(disk)
  return disk
}

/**
 * Goes through a whole mount and unmount, since missing tools or rights show only then.
 */
function canMount(): boolean {
  const folder = mkdtempSync(join(tmpdir(), 'kestav-mount-'))
  try {
    newDisk(folder).unmount()
    return true
  } catch {
    console.warn('no image can be mounted here')
    return false
  } finally {
    rmSync(folder, { recursive: true })
  }
}

// With no cuts asked for, `cuts` is 0 and `canMount` is not even called.
test.runIf(cuts && canMount())(
  'what was called saved is there after a power cut',
  { timeout: cuts * 5_000 },
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'kestav-power-'))
    const disk = newDisk(folder)
    const copy = mountImage(folder, 'copy')
    // Must come before the engine starts, so that its files land on the image; `app.storeFile` is
    // later taken relative to this place.
    vi.stubEnv('TMPDIR', disk.place)
    const app = await TestEngine.start()
    const missing: string[] = []
    try {
      await app.get('/api/finance/meta')
      // From here on a voucher can only be kept on the device, which is where the check looks for
      // it.
      app.engine.offline = true
      for (let cut = 0; cut < cuts; cut++) {
        const idempotency_key = randomUUID()
        const voucher = { operation: 'voucher.create', category: 'other_income', amount: 5 }
        const place = { treasury_account_id: 1, branch_id: 1 }
        expect(await app.post('/api/finance/commands', { ...voucher, ...place, idempotency_key })).toHaveProperty(
          'ok',
          true,
        )
        execFileSync('cp', ['--sparse=always', disk.image, copy.image])
        mount(copy)
        const store = await OfflineDatabase.open(join(copy.place, relative(disk.place, app.storeFile)), app.storeKey)
        if (!store.one('SELECT 1 FROM operations WHERE id = ?', [idempotency_key])) missing.push(idempotency_key)
        await store.close()
        // The next round overwrites this image, so it must not stay mounted.
        copy.unmount()
      }
    } finally {
      // The application goes first: open files would keep the disk busy.
      await app.close()
      vi.unstubAllEnvs()
      disk.unmount()
      rmSync(folder, { recursive: true })
    }
    console.log(`${missing.length} of ${cuts} missing`)
    expect(missing).toEqual([])
  },
)
