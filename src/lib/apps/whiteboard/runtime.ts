/** The boards of local projects: one board server for all, and in front of it a surface for each project. */
import { realpath } from 'node:fs/promises'
import { join } from 'node:path'
import type { PindrellBindings } from './bindings'
import { pindrellProjectPage } from './pageNames'
import { ping } from './server/askServer'
import { type BoardServiceNeeds, createBoardService } from './server/boardService'
import { type BoardSurface, createBoardSurface } from './surface/boardSurface'

export type PindrellRuntime = ReturnType<typeof createPindrellRuntime>

export function createPindrellRuntime({
  bindings,
  ...server
}: BoardServiceNeeds & { bindings: PindrellBindings }) {
  const service = createBoardService(server)
  /** Surfaces stay until the quit, so that a tab still works after hours. */
  const surfaces = new Map<string, Promise<BoardSurface>>()
  const pageOf = (project: string) => bindings.get(project, pindrellProjectPage(project))

  function surfaceOf(project: string, canvas: Buffer): Promise<BoardSurface> {
    const surface =
      surfaces.get(project) ??
      createBoardSurface({
        upstreamPort: server.port,
        canvas,
        boardDir: service.library,
        getPage: () => pageOf(project),
        setPage: page => bindings.set(project, page),
        checkService: service.ensureService,
      }).catch(error => {
        surfaces.delete(project)
        throw error
      })
    surfaces.set(project, surface)
    return surface
  }

  return {
    async open(projectPath: string) {
      const project = await realpath(projectPath)
      const pid = await service.ensureService()
      const { canvas, cliPath } = await service.files()
      const answer = await ping(server.port, await pageOf(project))
      if (answer?.pid !== pid) throw new Error('Whiteboard restarted. Reopen it from Apps.')
      service.refuseWhenClosed()
      const { id, port, url } = await surfaceOf(project, canvas)
      service.refuseWhenClosed()
      // The person may have chosen another page meanwhile.
      const page = await pageOf(project)
      const boardPath = join(service.library, page)
      return { ok: true, url: url(page), page, boardPath, clientId: id, cliPath, port } as const
    },

    async close(): Promise<void> {
      const closing = [...surfaces.values()].map(async surface => (await surface).close())
      surfaces.clear()
      await Promise.allSettled([service.close(), ...closing])
    },
  }
}
