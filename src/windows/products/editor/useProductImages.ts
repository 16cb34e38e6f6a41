import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { readUpload } from '../../../api/readUpload'
import { type ChosenImage, imageProblem, type OptionPhotos } from './productImages'

const MAIN = ''

/** The pictures chosen for a product and its options. They are read at once, and wait in memory for the save. */
export function useProductImages(onProblem: (problem: string | null) => void) {
  const [main, setMain] = useState<ChosenImage | null>(null)
  const [photos, setPhotos] = useState<OptionPhotos>(new Map())
  const [reading, setReading] = useState(0)
  /** The file chosen last for each place; a slower read of an earlier one counts for nothing. */
  const latest = useRef(new Map<string, File>())
  const previews = usePreviews()

  async function read(place: string, file: File, onRead: (image: ChosenImage) => void) {
    const problem = imageProblem(file)
    if (problem) return onProblem(problem)
    latest.current.set(place, file)
    setReading((count) => count + 1)
    const isWanted = () => latest.current.get(place) === file
    try {
      const upload = await readUpload(file)
      if (!isWanted()) return
      onRead({ upload, preview: previews.make(file) })
      onProblem(null)
    } catch {
      if (isWanted()) onProblem('تعذّر قراءة الصورة؛ اخترها مجدداً.')
    } finally {
      setReading((count) => count - 1)
    }
  }

  function changePhotos(change: (now: Map<string, ChosenImage | { remove: true }>) => void) {
    setPhotos((now) => {
      const next = new Map(now)
      change(next)
      return next
    })
  }

  useEffect(() => {
    const chosen = latest.current
    return () => chosen.clear()
  }, [])
  // Before anything else happens: a picture read in the meantime must not be taken for one that has gone.
  useLayoutEffect(() => {
    const shown = [main, ...photos.values()].flatMap((image) => (image && 'preview' in image ? image.preview : []))
    previews.keep(shown)
  }, [main, photos, previews])

  return {
    main,
    photos,
    isReading: reading > 0,
    pickMain: (file: File) => void read(MAIN, file, setMain),
    pickPhoto: (option: string, file: File) =>
      void read(option, file, (image) => changePhotos((next) => next.set(option, image))),
    /** `isStored`: the server holds a picture of that option, which has to go, too. */
    removePhoto(option: string, isStored: boolean) {
      latest.current.delete(option)
      changePhotos((next) => (isStored ? next.set(option, { remove: true }) : next.delete(option)))
      onProblem(null)
    },
    /** The pictures of options that are gone go with them. */
    keepPhotosOf(options: readonly string[]) {
      for (const place of latest.current.keys())
        if (place !== MAIN && !options.includes(place)) latest.current.delete(place)
      changePhotos((next) => {
        for (const option of next.keys()) if (!options.includes(option)) next.delete(option)
      })
    },
    clear() {
      latest.current.clear()
      setMain(null)
      setPhotos(new Map())
    },
  }
}

/** Addresses under which the page shows files. Each holds its file in memory until it is released. */
function usePreviews() {
  const [previews] = useState(() => {
    let made: string[] = []
    const keep = (shown: readonly string[]) => {
      for (const preview of made) if (!shown.includes(preview)) URL.revokeObjectURL(preview)
      made = made.filter((preview) => shown.includes(preview))
    }
    return {
      make(file: File) {
        const preview = URL.createObjectURL(file)
        made.push(preview)
        return preview
      },
      keep,
    }
  })
  useEffect(() => () => previews.keep([]), [previews])
  return previews
}
