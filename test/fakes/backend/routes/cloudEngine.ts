import { events } from '../answers'
import type { Routes } from '../routing'

export const routes: Routes = {
  'POST /api/nuvro2/turn': ({ body }) => turn(String(body.message ?? '')),
}

const turn = (message: string) =>
  events(
    { type: 'text_start', index: 0 },
    { type: 'text_delta', index: 0, content: 'You said: ' },
    { type: 'text_delta', index: 0, content: message },
    { type: 'receipt', receipt: { success: true, final: `You said: ${message}` } },
    { status: 'complete' },
  )
