import { expect, test } from 'vitest'
import { taskDisplayRef, taskDisplayTitle, taskThreadId, taskThreadTitle } from './taskDisplay'

const x = (length: number) => 'x'.repeat(length)

test.each([
  ['  Task: task : Fix the\nlogin page ', 'Fix the login page'],
  ['Task:', 'Task'],
  [x(54), x(54)],
  [`${x(20)} — ${x(47)}`, x(20)],
  [`${x(5)} – ${x(62)}`, `${x(5)} – ${x(45)}...`],
  [`${x(40)} ${x(29)}`, `${x(40)}...`],
  [`${x(20)} ${x(49)}`, `${x(20)} ${x(32)}...`],
])('the title %j is shown as %j', (title, shown) => {
  expect(taskDisplayTitle(title)).toBe(shown)
  expect(taskThreadTitle({ title })).toBe(`Task: ${shown}`)
})

test.each([
  [{ display_id: '--long--web-12', id: 'a' }, '-LONG-WEB-12'],
  [{ display_id: '?!', legacy_ref: 'old-1', id: 'a' }, 'OLD1'],
  ['dtk1a2b3c4d5', 'DTK1A2B3'],
  ['-.-', 'TASK'],
])('%j is referred to as %s', (task, ref) => {
  expect(taskDisplayRef(task)).toBe(ref)
})

test('the id of a task’s chat can name a file', () => {
  expect(taskThreadId('p_ab.c', 'T-1/2')).toBe('task_p_ab_c_T-1_2')
  expect(taskThreadId('', '')).toBe('task_project_task')
})
