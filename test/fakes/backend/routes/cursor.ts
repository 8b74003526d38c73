import type { Routes } from '../routing'

export const routes: Routes = {
  'POST /api/cursor/local-runs/request': ({ body }) => ({ run_id: `run-${body.client_run_id}` }),
  'POST /api/cursor/local-runs/claim': ({ body }) => ({
    claimed: true,
    run: { run_id: body.run_id, cursor_api_key: 'key-for-one-run', execution_target: 'local_desktop' },
  }),
  'POST /api/cursor/runs/start': ({ body }) => ({ run_id: `counted-${body.client_run_id}` }),
  'POST /api/cursor/turn': ({ body }) => ({ ok: true, text: `Scratch heard: ${body.message}\n` }),
}
