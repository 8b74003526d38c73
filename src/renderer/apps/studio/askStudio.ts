import type { Bridge } from '../../../../bridge/page'
import type { StudioResult } from '../../../types'

export type StudioRequest = Parameters<Bridge['studio']>[0]

/** Undefined in a window without the Studio service. */
export type StudioMember = Bridge['studio'] | undefined

/** The message that every action ends with. */
export interface StudioMessage {
  message: string
  isError: boolean
}

export const NO_MESSAGE: StudioMessage = { message: '', isError: false }

/** The answer to a successful request. Otherwise throws the tools' own words, or `failed`. */
export async function askStudio(
  studio: Bridge['studio'],
  request: StudioRequest,
  failed: string,
): Promise<StudioResult> {
  const answer = await studio(request)
  if (!answer.ok) throw new Error(answer.error || failed)
  return answer
}
