import { expect, test } from 'vitest'
import { judgeRequest } from './hostedBoard'
import { hostedScope } from './hostedScope'

const project = { kind: 'cloud', id: 'p', businessId: 'b', workspaceId: 'w' } as const
const sites = { whiteboardUrl: 'https://board.test', backendUrl: 'https://api.test' }
const [passes, toRoot, cancelled] = [{}, { redirectURL: 'https://board.test/' }, { cancel: true }]

test('each person has a storage for each connected computer', () => {
  const { partition } = hostedScope(project, 'ada')
  expect(hostedScope({ ...project, id: 'q' }, 'ada').partition).toBe(partition)
  expect(hostedScope({ ...project, workspaceId: 'x' }, 'ada').partition).not.toBe(partition)
  expect(hostedScope(project, 'bo').partition).not.toBe(partition)
  expect(() => hostedScope({ ...project, workspaceId: '../x' }, 'ada')).toThrow('Connect this project')
  expect(() => hostedScope(project, ' ')).toThrow('Sign in to Nuvro')
})

test.each([
  ['https://board.test/?d=abc', 'mainFrame', passes],
  ['https://board.test/?d=ab', 'mainFrame', toRoot],
  ['https://board.test/canvas', 'mainFrame', toRoot],
  ['https://board.test/canvas', 'subFrame', passes],
  ['https://api.test/api/business/b/designs', 'other', passes],
  ['https://api.test/api/business/b/workspaces/w/files', 'other', passes],
  ['https://api.test/api/business/b/workspaces/w2', 'other', cancelled],
  ['https://api.test/api/business/b/%77orkspaces', 'other', cancelled],
  ['https://api.test/api/business/b/workspaces/w%2F..%2Fx', 'other', cancelled],
  ['https://api.test/api/business/%E0', 'other', cancelled],
] as const)('%s as %s', (url, resourceType, verdict) => {
  expect(judgeRequest({ url, resourceType }, hostedScope(project, 'ada'), sites)).toEqual(verdict)
})
