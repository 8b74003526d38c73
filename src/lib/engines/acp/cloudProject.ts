/** A chat whose model runs here while its files and commands are on a business's cloud computer. */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { CloudBinding } from '../../../types'
import { recordOf } from '../../base/json/fields'

export function cloudBinding(value: unknown): CloudBinding | undefined {
  const { businessId, workspaceId } = recordOf(value)
  return isId(businessId) && isId(workspaceId) ? { businessId, workspaceId } : undefined
}

/** An empty folder to work in, so that nothing on this computer is taken for the project. */
export async function cloudScratchDir(userDataFolder: string, workspaceId: string): Promise<string> {
  const name = /^\.+$/.test(workspaceId) ? 'default' : workspaceId.replace(/[^\w.-]/g, '_')
  const folder = join(userDataFolder, 'cloud-scratch', name)
  await mkdir(folder, { recursive: true })
  return folder
}

const isId = (value: unknown): value is string => typeof value === 'string' && /^[\w.:-]{1,128}$/.test(value)
