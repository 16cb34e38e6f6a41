import { expect, test } from 'vitest'
import { TOAST_MARGIN, toastBottom } from './toastPlace'

const toasts = { left: 1040, right: 1400, height: 60 }
const pager = { left: 30, right: 1410, top: 840, bottom: 870 }
const drawerButtons = { left: 950, right: 1390, top: 800, bottom: 858 }

test.each([
  { name: 'nothing', controls: [], bottom: TOAST_MARGIN },
  { name: 'a pager', controls: [pager], bottom: 70 },
  { name: 'a drawer over the pager', controls: [drawerButtons, pager], bottom: 110 },
  { name: 'a control beside them', controls: [{ ...pager, right: 900 }], bottom: TOAST_MARGIN },
  { name: 'one further up', controls: [{ ...pager, top: 300, bottom: 330 }], bottom: TOAST_MARGIN },
  { name: 'controls all over the page', controls: [{ ...pager, top: 20 }], bottom: TOAST_MARGIN },
])('toasts over $name stand $bottom px above the edge', ({ controls, bottom }) =>
  expect(toastBottom(controls, toasts, 900)).toBe(bottom),
)
