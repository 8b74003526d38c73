import { expect, test } from 'vitest'
import { caseClashes, testsOf } from './sourceFiles.mjs'

test.each([
  ['two files', ['a/Logo.png', 'a/logo.png'], [['a/Logo.png', 'a/logo.png']]],
  ['two modules', ['a/Prompt.tsx', 'a/prompt.ts'], [['a/Prompt', 'a/prompt']]],
  ['two folders', ['Chat/a.ts', 'chat/b.ts'], [['Chat', 'chat']]],
  ['a module and a folder', ['Chat.tsx', 'chat/index.ts'], [['Chat', 'chat']]],
  ['nothing in a module and its styles', ['a/Prompt.tsx', 'a/prompt.css', 'b/prompt.ts'], []],
])('a Mac confuses %s', (_, files, clashes) => {
  expect(caseClashes(files)).toEqual(clashes)
})

test('an area has the tests in its folders and those with its name', () => {
  const own = ['src/lib/chat/ownership/a.test.ts', 'src/renderer/chat/B.test.tsx', 'test/app/chat.test.ts']
  const others = ['src/lib/chat/a.ts', 'src/lib/threads/chatList.test.ts', 'test/engines/chat.test.ts']
  expect(testsOf('chat', [...own, ...others])).toEqual(own)
})
