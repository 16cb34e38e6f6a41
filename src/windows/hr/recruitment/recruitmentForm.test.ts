import { expect, test } from 'vitest'
import { answerText, formProblem, moved, newFormField } from './recruitmentForm'

test.each([
  ['text', 'بغداد', 'بغداد'],
  ['a number', 5, '5'],
  ['several choices', ['صباحي', 'مسائي'], 'صباحي، مسائي'],
  ['a file', { filename: 'cv.pdf' }, 'cv.pdf'],
  ['a file without a name', {}, 'مرفق'],
  ['nothing', null, ''],
])('%s', (_name, answer, text) => expect(answerText(answer)).toBe(text))

test('a form says what it lacks', () => {
  const field = { ...newFormField(), label: 'المدينة' }
  const form = { title: 'بائع', description: '', branch_id: 1, fields: [field] }
  expect(formProblem(form)).toBeNull()
  expect(formProblem({ ...form, fields: [field, { ...field, type: 'single' }] })).toBe('الحقل 2: اكتب الخيارات')
  expect(formProblem({ ...form, fields: [{ ...field, type: 'file', max_file_kb: 5_000 }] })).toContain('4096')
  expect(newFormField().key).toMatch(/^field_[0-9a-f]{12}$/)
  expect(moved([1, 2, 3], 2, -1)).toEqual([1, 3, 2])
})
