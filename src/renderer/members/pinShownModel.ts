import type { EngineModels } from '../../lib/chat/engineModels'
import { engineOf } from '../chat/model/chatState'
import type { Workbench } from '../frame'

/**
 * A desk in which the person has never written shows the window's default model without having one. Work that goes on
 * by itself would then run on the cloud engine, for credits, so the desk is given the model that it shows.
 */
export async function pinShownModel(
  { chats, engines }: Pick<Workbench, 'chats' | 'engines'>,
  projectId: string,
  deskId: string,
): Promise<void> {
  if (!(await chats.readThread(projectId, deskId))) return
  const desk = engineOf(chats.state.getState(), deskId)
  const { defaults } = engines.state.getState()
  const backend = desk.backend ?? defaults.backend
  const field = `${backend.replace(/-acp$/, '')}Model` as keyof EngineModels
  if (desk[field] || !defaults[field]) return
  if (!(await chats.saveEngineChoice(projectId, deskId, { backend, [field]: defaults[field] })))
    throw new Error('The model choice could not be saved. Try again.')
}
