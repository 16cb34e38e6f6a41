import { expect, test } from 'vitest'
import { placePopover } from './popoverPlacement'

const viewport = { width: 1000, height: 700 }
const box = (left: number, top: number, width = 100, height = 36) => {
  return { left, top, width, right: left + width, bottom: top + height }
}

test.each([
  {
    name: 'hangs from its anchor, right edge at right edge',
    at: { anchor: box(600, 100), popover: { width: 260, height: 300 }, viewport, align: 'start' },
    place: { above: false, top: 144, maxHeight: 544, right: 300 },
  },
  {
    name: 'near the bottom opens above, no higher than the room there',
    at: { anchor: box(600, 600), popover: { width: 260, height: 900 }, viewport, align: 'end' },
    place: { above: true, bottom: 108, maxHeight: 580, left: 600 },
  },
  {
    name: 'keeps its distance from the edge',
    at: { anchor: box(895, 100), popover: { width: 260, height: 300 }, viewport, align: 'start' },
    place: { above: false, top: 144, maxHeight: 544, right: 12 },
  },
  {
    name: 'never shrinks to nothing',
    at: {
      anchor: box(10, 60),
      popover: { width: 90, height: 300 },
      viewport: { width: 400, height: 200 },
      align: 'stretch',
    },
    place: { above: false, top: 104, maxHeight: 120, left: 10, width: 100 },
  },
  {
    name: 'is no wider than the window allows',
    at: {
      anchor: box(50, 10),
      popover: { width: 280, height: 50 },
      viewport: { width: 200, height: 700 },
      width: 280,
      align: 'start',
    },
    place: { above: false, top: 54, maxHeight: 634, right: 12, width: 176 },
  },
] as const)('a popover $name', ({ at, place }) => expect(placePopover(at)).toEqual(place))
