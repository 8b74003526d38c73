import { expect, test } from 'vitest'
import type { ProtocolPipe } from './protocolPipe'
import { followTargets, newToken } from './targets'

test('a view is found whatever a busy browser calls it when it tells its address', async () => {
  const heard = new Map<string, (payload: unknown) => void>()
  const pipe = {
    on: (event: string, listener: (payload: unknown) => void) => heard.set(event, listener),
    send: async () => ({ sessionId: 's' }),
    session: () => ({}),
  } as unknown as ProtocolPipe
  const targets = followTargets({ pipe, browserClosed: new Promise(() => {}), uninvited: () => {} })
  const token = newToken()
  const opening = targets.open(async () => {}, token)
  const about = { targetId: 't', type: 'other' }
  heard.get('Target.targetCreated')!({ targetInfo: { ...about, url: '' } })
  heard.get('Target.targetInfoChanged')!({ targetInfo: { ...about, url: `about:blank#${token}` } })
  expect(await opening).toMatchObject({ targetId: 't' })
})
