/** The steps in order. Each relies on the results of those before it, and returns its part of the result. */
import { judged, need } from '../frame/steps.page.js'
import {
  askForStatus,
  handOverWork,
  readQueue,
  readSupervisor,
  startSidecar,
  stopHandedWork,
} from './commander.page.js'
import { steerLoop, steerScheduler } from './controls.page.js'
import { checkFirstView, checkMemberCards } from './firstView.page.js'
import { openTeamHub, projectAt } from './hub.page.js'
import { visitMemberRoom } from './members.page.js'
import { useSystemPanel } from './system.page.js'
import { approveActiveTask, commandAndStopTask, openBriefedRoom } from './tasks.page.js'
import { trainMember } from './training.page.js'

/** @param {Record<'projectPath' | 'command' | 'roomTitle' | 'approvalTitle', string>} knobs */
export const commandTheTeam = ({ projectPath, command, roomTitle, approvalTitle }) =>
  judged(1800, async () => {
    need(await openTeamHub(), 'Team command input did not render')
    const project = await projectAt(projectPath)
    const firstView = await checkFirstView()
    const status = await askForStatus(project)
    const cards = await checkMemberCards()
    const training = await trainMember(project)
    const system = await useSystemPanel(project)
    const scheduler = await steerScheduler(project)
    const roomBriefingOk = roomTitle !== '' && (await openBriefedRoom(roomTitle))
    const approvalOk = approvalTitle !== '' && (await approveActiveTask(project, approvalTitle))
    const { alienTaskId, commanderAlienNoRawIdsOk, ...handover } = await handOverWork(project)
    const supervisor = await readSupervisor(project)
    const commanderAlienQueueDecisionOk = await readQueue()
    const loop = await steerLoop(project)
    const commanderSupervisorSidecarStartOk = await startSidecar(project)
    const commanderAlienStoppedOk = await stopHandedWork(project, alienTaskId)
    const room = await visitMemberRoom(project)
    const task = await commandAndStopTask(project, command)
    return {
      ...task.facts,
      roomBriefingOk,
      loopReadinessOk: firstView.loopReadinessOk,
      ...system,
      ...firstView.surfaces,
      perfectMemberCardOk: cards.perfectMemberCardOk,
      responsiveLayoutOk: firstView.responsiveLayoutOk,
      ...status,
      ...handover,
      commanderAlienQueueDecisionOk,
      commanderAlienNoRawIdsOk,
      commanderAlienStoppedOk,
      ...supervisor,
      commanderSupervisorSidecarStartOk,
      ...loop,
      ...scheduler,
      memberFallbackOk: cards.memberFallbackOk,
      ...training,
      ...room,
      ...task.checks,
      approvalOk,
      roomTitle,
      approvalTitle,
    }
  })
