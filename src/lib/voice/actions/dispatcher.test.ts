import { expect, test } from 'vitest'
import { voiceActionsAtWork } from '../../../../test/support/voiceActionsAtWork'

const HOSTILE = 'a\\" \r\n\u2028\0end tell\ndo shell script "rm -rf ~" -- \\'
const isAppleScript = (script: string) => script.includes('tell ') || script.includes('set volume')
const LITERAL = /"(?:[^"\\]|\\.)*"/g

test.each([
  ['type_text', 'text'],
  ['spotlight_search_query', 'query'],
  ['menu_search_query', 'query'],
  ['find_in_page', 'query'],
  ['finder_search', 'query'],
  ['go_to_folder_query', 'path'],
  ['create_reminder', 'title'],
])('no spoken word changes what the script of %s does', async (kind, field) => {
  const { act, standIn, scripts } = voiceActionsAtWork()
  for (const words of ['plain', HOSTILE]) await act(kind, { [field]: words })
  const cleaned = scripts().map(lines => lines.map(line => line.replace(LITERAL, '""')))
  expect(cleaned.splice(0, cleaned.length / 2)).toEqual(cleaned)
  // The words arrive only inside a literal or as a value after the options.
  expect(standIn.calls('osascript').at(-1)!.args.join('\n')).toMatch(/(\n--\n.*"|\\")rm -rf ~/)
})

test.each([
  ['open_app', { target: 'constructor' }, 'Unsupported app target.'],
  ['open_site', { target: '__proto__' }, 'Unknown site.'],
  ['open_system_setting', { target: 'x-apple.systempreferences:' }, 'Unsupported System Settings target.'],
  ['spotify_control', { action: 'stop' }, 'Unsupported Spotify control.'],
  ['keyboard_shortcut', { target: 'toString' }, 'Unsupported keyboard shortcut.'],
  ['mouse_drag_between', { from: 'center', target: HOSTILE }, 'Unsupported mouse drag target.'],
  ['spotlight_search_query', { query: ' \n' }, 'Missing Spotlight query.'],
  ['open_folder', { target: 'project', projectPath: '/etc' }, 'No verified project folder is active.'],
  ['open_url', { url: 'ftp://example.org' }, 'Unsupported URL.'],
  ['open_url', { url: 'intranet' }, 'Unsupported URL.'],
  ['open_url', { url: 'me:secret@example.org' }, 'Unsupported URL.'],
  ['open_url', { url: `example.org/${'a'.repeat(8200)}` }, 'Unsupported URL.'],
])('%s refuses what is in no table, and nothing runs (%#)', async (kind, fields, error) => {
  const { act, standIn, desktop } = voiceActionsAtWork()
  expect(await act(kind, fields)).toMatchObject({ ok: false, kind, error })
  expect([standIn.calls(), desktop.openOrdinaryExternal.mock.calls, desktop.openExternal.mock.calls]).toEqual(
    [[], [], []],
  )
})

test.each([
  [
    'press_key',
    { target: 'arrow_down', count: 7 },
    'repeat 5 times,key code 125,end repeat',
    'Pressed Down arrow 5 times.',
  ],
  [
    'scroll_page',
    { target: 'top', count: '1 times\nbeep' },
    'repeat 1 times,key code 115',
    'Scrolled to the top.',
  ],
  [
    'keyboard_shortcut',
    { target: 'redo' },
    'keystroke "z" using {command down, shift down}',
    'Redid last action.',
  ],
  [
    'window_arrange',
    { target: 'center' },
    '{230, 113},set size of window 1 to {979, 700}',
    'Centered current window.',
  ],
  [
    'system_volume',
    { volume: 120 },
    'output volume 100,set volume without output muted',
    'System volume is 100%.',
  ],
  ['spotify_volume', { volume: null, delta: -80 }, '(sound volume + -50)', 'Spotify volume is 50%.'],
])('%s runs one script', async (kind, fields, lines, message) => {
  const { act, scripts } = voiceActionsAtWork()
  expect(await act(kind, fields)).toMatchObject({ ok: true, message })
  expect(scripts().map(String).filter(isAppleScript)).toEqual([expect.stringContaining(lines)])
})

test('our own window in front is Nuvro, not a page of the browser that draws it', async () => {
  const { act, standIn } = voiceActionsAtWork()
  standIn.answer('osascript', { stdout: '4712\nGoogle Chrome' })
  expect((await act('browser_status')).message).toBe('You are in Nuvro, not a supported browser tab.')
  expect(standIn.calls()).toHaveLength(1)
})

test('with a Russian keyboard a shortcut goes by the place of its key, as there is no key for the letter', async () => {
  const { act, standIn, scripts } = voiceActionsAtWork()
  standIn.answer('osascript', { when: 'charactersIgnoringModifiers', stdout: 'true' })
  await act('find_in_page', { query: 'tea' })
  expect(scripts().map(String).filter(isAppleScript)).toEqual([
    expect.stringMatching(/key code 3 using command down,.*,key code 0 using command down/),
  ])
})

test.each([
  ['open_url', { url: 'Example.org' }, 'https://example.org/'],
  ['open_url', { url: 'localhost:3000/docs' }, 'http://localhost:3000/docs'],
  ['open_url', { url: `http://[::1]:3000/${'a'.repeat(400)}` }, `http://[::1]:3000/${'a'.repeat(400)}`],
  ['search_web', { query: ' tea  & cake' }, 'https://www.google.com/search?q=tea%20%26%20cake'],
  ['spotify_play', { query: `${'a'.repeat(159)}🎵` }, `https://open.spotify.com/search/${'a'.repeat(159)}`],
])('%s opens its address (%#)', async (kind, fields, url) => {
  const { act, desktop } = voiceActionsAtWork()
  await act(kind, fields)
  expect(desktop.openOrdinaryExternal.mock.calls).toEqual([[url]])
})

test('what needs a Mac says so elsewhere', async () => {
  const { act, standIn } = voiceActionsAtWork({ platform: 'linux' })
  const answers = await Promise.all([
    act('open_app', { target: 'notes' }),
    act('capture_screenshot'),
    act('computer_status'),
    act('mouse_drag'),
  ])
  expect(answers.map(({ error }) => error)).toEqual([
    'Notes desktop control requires macOS.',
    'Screenshot capture requires macOS.',
    'This desktop action requires macOS.',
    'Mouse drag control requires macOS.',
  ])
  expect(standIn.calls()).toEqual([])
})

test('the front window is told, and captured into a file that windows may read', async () => {
  const { act, standIn, desktop } = voiceActionsAtWork()
  standIn.answer(
    'osascript',
    { when: 'size of window 1', stdout: '-1200, 40, 0, 300' },
    { stdout: 'Notes\nPlan\nNotes | Mail\nNotes: Plan | May | Mail: Inbox' },
  )
  expect((await act('computer_status')).message).toBe(
    'You are in Notes, window "Plan". Open windows include Notes: Plan | May; Mail: Inbox.',
  )
  const path = (await act('capture_window_screenshot')).observed?.path
  expect(standIn.calls('screencapture')[0]?.args).toEqual(['-x', '-R', '-1200,40,1,300', path])
  standIn.answer('screencapture', { status: 1 })
  expect((await act('capture_screenshot')).error).toBe('Screenshot capture failed.')
  expect(desktop.approveReadPath.mock.calls).toEqual([[path]])

  // Without this permission, the picture shows only the wallpaper.
  standIn.answer('osascript', { when: 'CGPreflight', stdout: '{"screen":false,"accessibility":true}' })
  expect((await act('capture_screenshot_clipboard')).error).toMatch(/^Allow Screen Recording/)
  expect(standIn.calls('screencapture')).toHaveLength(2)
})
