import { expect, test } from 'vitest'
import { toolErrorText } from './plainErrorText'

test.each([
  ['meaningful proof required', 'meaningful proof required'],
  ['SyntaxError: Unexpected end\n    at readJson (/tool.js:20:58)', 'Could not save.'],
  ['spawn nuvro ENOENT', 'The Nuvro CLI is not installed. Add it in Settings, under Computer.'],
  [
    "ENOENT: no such file or directory, mkdir '/srv/app/nuvro'",
    'Nuvro may not write in that folder. Change its permissions, or choose another one.',
  ],
  [
    "EEXIST: file already exists, mkdir '/srv/app/nuvro'",
    'A file is where the folder “nuvro” should be. Rename it and try again.',
  ],
  [
    "EACCES: permission denied, access '/srv/app/plan.txt'",
    'This file is locked against writing. Change its permissions and try again.',
  ],
  ['ENOSPC: no space left on device, write', 'The disk is full. Free some space and try again.'],
])('a tool that answers %j', (output, sentence) => {
  expect(toolErrorText(new Error(output), 'Could not save.')).toBe(sentence)
})
