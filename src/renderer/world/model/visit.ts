/** One visit to a village, without React: what is known of it, and when it is read again. */
import type { WorldMember } from '../../../types'
import { createFeaturePlaces } from './featurePlaces'
import { createReplay } from './replay'
import { createSurroundings, type VisitNeeds } from './surroundings'
import { createTalk } from './talk'
import { createTeam } from './team'
import { createWorkBoard } from './workBoard'

export type Visit = ReturnType<typeof createVisit>

/** Reading the campaigns starts the command-line tool, so not every refresh does it. */
const REFRESHES_PER_CAMPAIGN_READ = 12
const REFRESHES_PER_BINDING_CHECK = 12

export function createVisit(needs: VisitNeeds) {
  const { bridge, projectId } = needs
  const around = createSurroundings(needs)
  const team = createTeam(around)
  const features = createFeaturePlaces(around, team)
  const work = createWorkBoard(around)
  const replay = createReplay(around)
  const talk = createTalk(around)

  /**
   * Binds the window to its project, which is needed after every change of the sign-in. A failure shows in the reads.
   */
  const announce = () => bridge.setActiveGoogleProject(projectId).catch(() => {})

  let reloads = 0
  let refreshes = 0
  let refreshesWithoutLive = 0

  /**
   * Reading who works fails both without a binding and with an unreadable state folder. Only without a binding does the
   * roster fail too.
   */
  async function bindWhereLost(): Promise<void> {
    if (refreshesWithoutLive++ % REFRESHES_PER_BINDING_CHECK !== 0) return
    const isBound = await bridge.worldLocalRoster(projectId).then(
      ({ ok }) => ok,
      () => false,
    )
    if (isBound) return
    refreshesWithoutLive = 0
    await announce()
  }

  async function reload(): Promise<void> {
    reloads++
    await readEverything()
    reloads--
  }

  async function readEverything(): Promise<void> {
    const isCurrent = around.whileShown()
    if (!isCurrent()) return
    // A new binding would silently end the talk.
    talk.stop()
    await announce()
    if (!isCurrent()) return
    await Promise.all([
      team.loadRoster(),
      team.loadLive(),
      team.loadCampaigns(),
      features.loadFeaturePlaces(),
      work.loadWork(),
    ])
  }

  return {
    around,
    team,
    features,
    work,
    replay,
    talk,
    reload,

    /** Returns the function that ends the visit. */
    begin(): () => void {
      const leave = around.enter()
      const stopHearing = bridge.onWorldTalkEvent(talk.hear)
      void reload()
      return () => {
        talk.stop()
        stopHearing()
        leave()
      }
    },

    /** Reads who works now, and whatever was skipped while the window was hidden. */
    refresh(): void {
      if (reloads > 0) void team.loadLive()
      else if (team.state.getState().roster.status === 'loading') void reload()
      else {
        if (features.state.getState().places.status === 'loading') void features.loadFeaturePlaces()
        if (work.state.getState().snapshot.status === 'loading') void work.loadWork()
        if (refreshes++ % REFRESHES_PER_CAMPAIGN_READ === 0) void team.loadCampaigns()
        void team.loadLive(isAvailable => {
          if (isAvailable) refreshesWithoutLive = 0
          else void bindWhereLost()
        })
      }
    },

    meet(member: WorldMember): void {
      team.select(member)
      talk.turnTo(member)
      around.noteProgress(({ met }) => ({ met: [...new Set([...met, member.slug])] }))
    },
  }
}
