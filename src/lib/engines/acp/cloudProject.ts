/** A chat whose model runs here while its files and commands are on a business's cloud computer. */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { CloudBinding } from '../../../types'
import { recordOf } from '../../base/json/fields'

/** The computer of a chat, and for whom the chat works there. */
export interface CloudSeat extends CloudBinding {
  /** As `accountOwner` names them; empty when nobody was signed in. */
  owner: string
}

export function cloudBinding(value: unknown): CloudBinding | undefined {
  const given = recordOf(value)
  const [businessId, workspaceId] = [idOf(given.businessId), idOf(given.workspaceId)]
  return businessId && workspaceId ? { businessId, workspaceId } : undefined
}

/** An empty folder to work in, so that nothing on this computer is taken for the project. */
export async function cloudScratchDir(userDataFolder: string, workspaceId: string): Promise<string> {
  const folder = join(userDataFolder, 'cloud-scratch', workspaceId.replace(/[^\w.-]/g, '_'))
  await mkdir(folder, { recursive: true })
  return folder
}

/** An id is part of a route and of a folder's path, in which "." and ".." would lead elsewhere. */
function idOf(value: unknown): string {
  const id = String(value ?? '').trim()
  return /^(?!\.\.?$)[\w.:-]{1,128}$/.test(id) ? id : ''
}
