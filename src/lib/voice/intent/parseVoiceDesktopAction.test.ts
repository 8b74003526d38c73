import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { parseVoiceDesktopAction } from './parseVoiceDesktopAction'

// A Wednesday.
const now = new Date(2025, 0, 15, 10)
const parse = (sentence: string) => parseVoiceDesktopAction(sentence, now)?.payload

test.each(examples())('"%s" gives %s', (sentence, kind, fields) => {
  const { kind: given = 'nothing', ...rest } = parse(sentence) ?? {}
  const written = Object.entries(rest).map(([name, value]) => `${name}=${value}`)
  expect([given, written.join('; ')]).toEqual([kind, fields])
})

test('white space does not matter', () => {
  expect(parse(' \n')).toBeUndefined()
  expect(parse('  clear\tthe  Home\naddress field ')).toMatchObject({ query: 'Home address' })
})

test('long names and texts are cut, but an address is whole or refused', () => {
  const long = 'a'.repeat(600)
  expect(parse(`set the field called ${long} to ${long}`)).toMatchObject({
    query: long.slice(0, 120),
    text: long.slice(0, 500),
  })
  expect(parse(`open example.org/${long}`)).toMatchObject({ url: `example.org/${long}` })
  expect(parse(`open example.org/${long.repeat(14)}`)).toBeUndefined()
})

test.each([
  ['remind me to call the bank tomorrow', 'call the bank tomorrow', [16, 9, 0]],
  ['set a reminder for tomorrow at 9 call mom', 'for call mom', [16, 9, 0]],
  ['add reminder next friday at 5pm', 'Reminder', [17, 17, 0]],
  ['remind me today at 8:15 to stretch', 'stretch', [15, 8, 15]],
  ['remind me at 8 to stretch', 'stretch', [16, 8, 0]],
  ['remind me on wednesday at 8 to stretch', 'stretch', [22, 8, 0]],
  ['remind me tonight at 8 to stretch', 'stretch', [15, 20, 0]],
  ['remind me tomorrow at 12 a.m. to sleep', 'sleep', [16, 0, 0]],
  ['remind me at 3 to stretch', 'stretch', [15, 15, 0]],
  ['tomorrow at 4 p m remind me to stretch', 'stretch', [16, 16, 0]],
  ['remind me tonight to stretch', 'stretch', [15, 20, 0]],
  ['remind me in half an hour to stretch', 'stretch', [15, 10, 30]],
  ['remind me in two weeks to stretch', 'stretch', [29, 9, 0]],
  ['remind me in three days at 4 pm to stretch', 'stretch', [18, 16, 0]],
  ["remind me at 8 o'clock in the evening to stretch", 'stretch', [15, 20, 0]],
  ['remind me the day after tomorrow to stretch', 'stretch', [17, 9, 0]],
  ['remind me on the 20th at 10 AM to pay rent', 'pay rent', [20, 10, 0]],
  ['remind me January twenty-first at half past 3 to call mom', 'call mom', [21, 15, 30]],
  ['remind me at quarter to six to call mom', 'call mom', [15, 17, 45]],
  ['remind me at eight thirty p.m. to call mom', 'call mom', [15, 20, 30]],
  ['remind me tomorrow afternoon at four to call mom', 'call mom', [16, 16, 0]],
  ['remind me on Tuesday next week to pay rent', 'pay rent', [21, 9, 0]],
  ['remind me on Tuesday the 21st at a quarter past 4 to call', 'call', [21, 16, 15]],
  ['remind me in 1 hour and 30 minutes to stretch', 'stretch', [15, 11, 30]],
  ['remind me that I have to leave at 5', 'I have to leave at 5', [15, 17, 0]],
  ['remind me at 5 to say that the meeting is at 8', 'say that the meeting is at 8', [15, 17, 0]],
  [
    'remind me to order 2 tickets on the 3rd of February',
    'order 2 tickets on the 3rd of February',
    [34, 9, 0],
  ],
] as const)('"%s" is due in local time', (sentence, title, [day, hour, minute]) => {
  const dueAtIso = new Date(2025, 0, day, hour, minute).toISOString()
  expect(parse(sentence)).toEqual({ kind: 'create_reminder', title, dueAtIso })
})

test('a calendar search knows the day that was said', () => {
  expect(parse('who is speaking at the event about climate on friday')).toMatchObject({
    query: 'climate',
    targetDateIso: new Date(2025, 0, 17, 12).toISOString(),
  })
})

function examples() {
  const rows: [sentence: string, kind: string, fields: string][] = []
  let kind = ''
  for (const line of readFileSync(new URL('sentences.txt', import.meta.url), 'utf8').split('\n')) {
    if (/^\w/.test(line)) kind = line
    const [sentence = '', fields = ''] = line.trim().split(' => ')
    if (line.startsWith(' ')) rows.push([sentence, kind, fields])
  }
  return rows
}
