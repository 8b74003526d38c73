/**
 * Animates the canvas. It draws at the display's rate only while somebody walks, else a few times a second for smoke,
 * water and wings, and not at all while the window is hidden. For people who prefer less motion, the picture stands
 * still.
 */
import { distance, isInVillage, isOnWalkAreas, type Point, START } from '../../../lib/world/scene/village'
import { LONGEST_FRAME_SECONDS } from '../../../lib/world/scene/walking'
import { chunkAt, chunkName, type Landmark, landmarkOf } from '../../../lib/world/scene/wilderness'
import type { WorldMember } from '../../../types'
import { THEME_APPLIED } from '../../look/theme'
import type { Visit } from '../model/visit'
import { borderTrees } from './art/villagePicture'
import { createAvatar, facingOf, isMovementKey } from './avatar'
import { type Camera, createSceneDrawer, type Frame } from './drawScene'
import { actionAt, actionNear, stageOf } from './stage'
import { createTeammates } from './teammates'

const IDLE_BEAT_MS = 200
/** The interval while the person works in another window. */
const UNWATCHED_BEAT_MS = 1000
/** The distance within which a talk starts without walking closer. */
const WITHIN_EARSHOT = 75
/** The avatar stops beside the teammate, and slightly in front. */
const TALKING_DISTANCE = { x: 52, y: 8 }

export interface SceneListeners {
  onMoved(): void
  onDiscovery(landmark: Landmark): void
  /** In radians; undefined while the avatar is in the village. */
  onBearingHome(angle: number | undefined): void
}

/** Returns the function that ends it. */
export function runScene(canvas: HTMLCanvasElement, visit: Visit, listeners: SceneListeners): () => void {
  const { around, team, features, work, replay, talk } = visit
  const seed = around.projectId
  const trees = borderTrees()
  const drawScene = createSceneDrawer(canvas.getContext('2d', { alpha: false })!, seed, trees)
  const lessMotion = matchMedia('(prefers-reduced-motion: reduce)')
  const { x, y } = around.state.getState().progress
  const avatar = createAvatar({ x, y })
  const moveTeammates = createTeammates()
  const camera: Camera = { x: 0, y: 0, width: 0, height: 0 }
  let stage = stageOf(visit)
  let teammates: Frame['teammates'] = []
  let lastFrameAt: number | undefined
  let frame: number | undefined
  let beat: ReturnType<typeof setTimeout> | undefined

  function wake(): void {
    clearTimeout(beat)
    frame ??= requestAnimationFrame(advance)
  }

  function advance(now: number): void {
    frame = undefined
    const seconds = Math.min(Math.max(now - (lastFrameAt ?? now - 16), 1) / 1000, LONGEST_FRAME_SECONDS)
    const clock = lessMotion.matches ? 0 : now / 1000
    teammates = moveTeammates(stage, avatar.figure.point, seconds, clock)
    moveAvatar(seconds)
    camera.x = Math.round(avatar.figure.point.x - camera.width * 0.42)
    // In a low window, the boards at the bottom would hide the avatar.
    const boards = canvas.parentElement?.querySelector<HTMLElement>('.world-foot')
    const ground = Math.max((boards?.offsetTop ?? camera.height) - 24, 100)
    camera.y = Math.round(avatar.figure.point.y - Math.min(camera.height * 0.46, ground))
    const isDusk = document.documentElement.classList.contains('dark')
    if (camera.width) drawScene({ camera, stage, avatar: avatar.figure, teammates, clock, isDusk })

    const isMoving = avatar.isUnderWay() || [avatar.figure, ...teammates].some(({ isWalking }) => isWalking)
    lastFrameAt = isMoving ? now : undefined
    if (isMoving) wake()
    else if (clock) beat = setTimeout(wake, document.hasFocus() ? IDLE_BEAT_MS : UNWATCHED_BEAT_MS)
  }

  function walkUpTo(member: WorldMember): void {
    const { point } = avatar.figure
    const partner = teammates.find(figure => figure.member === member)?.point
    if (!partner || lessMotion.matches || !isInVillage(point) || distance(partner, point) < WITHIN_EARSHOT)
      return
    const nearSide = point.x < partner.x ? -1 : 1
    const beside = [nearSide, -nearSide]
      .map(side => ({ x: partner.x + side * TALKING_DISTANCE.x, y: partner.y + TALKING_DISTANCE.y }))
      .find(isOnWalkAreas)
    if (beside) avatar.walkTo(beside)
  }

  function moveAvatar(seconds: number): void {
    const { figure } = avatar
    const wasWalking = figure.isWalking
    const standing = teammates.filter(
      ({ member, isWalking }) => !isWalking && !stage.working.has(member.slug),
    )
    const footprints = [...standing.map(({ point }) => point), ...stage.beds.map(({ spot }) => spot)]
    avatar.step(seconds, { seed, trees, footprints })
    const { point } = figure
    const partner = teammates.find(({ member }) => member === talk.state.getState().member)
    if (partner && !figure.isWalking) figure.facing = facingOf(point, partner.point)
    listeners.onBearingHome(isInVillage(point) ? undefined : Math.atan2(START.y - point.y, START.x - point.x))
    if (figure.isWalking) explore(point)
    else if (wasWalking) around.noteProgress(() => point)
  }

  function explore(point: Point): void {
    const { explored, discoveries } = around.state.getState().progress
    const chunk = chunkAt(seed, point)
    const name = chunkName(chunk)
    if (!isInVillage(point) && !explored.includes(name))
      around.noteProgress(() => ({ ...point, explored: [...explored, name] }))
    const landmark = landmarkOf(chunk)
    if (!landmark || distance(landmark, point) > 90 || discoveries.includes(name)) return
    around.noteProgress(() => ({ discoveries: [...discoveries, name] }))
    listeners.onDiscovery(landmark)
  }

  function pointOf({ clientX, clientY }: MouseEvent): Point {
    const { left, top } = canvas.getBoundingClientRect()
    return { x: camera.x + clientX - left, y: camera.y + clientY - top }
  }

  function act(action: () => void): void {
    avatar.halt()
    action()
  }

  function handleWorldClick(event: MouseEvent): void {
    canvas.focus()
    const action = actionAt(pointOf(event), visit, stage, teammates)
    if (action) act(action)
    else {
      listeners.onMoved()
      team.select()
      avatar.walkTo(pointOf(event))
    }
    wake()
  }

  function handleWorldKey(event: KeyboardEvent): void {
    // With Command held, a key's release isn't reported.
    if (event.metaKey || event.ctrlKey || event.altKey) {
      avatar.release()
      return
    }
    const key = event.key.toLowerCase()
    const action =
      key === 'm'
        ? () => around.show({ kind: 'map' })
        : key === 'e' || key === 'enter'
          ? actionNear(avatar.figure.point, visit, stage, teammates)
          : undefined
    if (action || isMovementKey(key)) event.preventDefault()
    if (action) act(action)
    else if (key === 'shift' || isMovementKey(key)) avatar.press(key)
    else if (key === 'escape') talk.turnTo()
    if (isMovementKey(key)) listeners.onMoved()
    wake()
  }

  function fit(): void {
    Object.assign(camera, { width: canvas.clientWidth, height: canvas.clientHeight })
    // Whole numbers keep every pixel of the artwork the same size.
    const density = devicePixelRatio >= 1.5 ? 2 : 1
    Object.assign(canvas, { width: camera.width * density, height: camera.height * density })
    // A resized canvas is black until it is drawn.
    if (frame !== undefined) cancelAnimationFrame(frame)
    clearTimeout(beat)
    lastFrameAt = undefined
    advance(performance.now())
  }

  function restage(): void {
    stage = stageOf(visit)
    wake()
  }

  const ending = new AbortController()
  const until = { signal: ending.signal }
  canvas.addEventListener('click', handleWorldClick, until)
  canvas.addEventListener('keydown', handleWorldKey, until)
  canvas.addEventListener('keyup', ({ key }) => avatar.release(key.toLowerCase()), until)
  canvas.addEventListener('blur', () => avatar.release(), until)
  canvas.addEventListener(
    'pointermove',
    event => canvas.toggleAttribute('data-over-place', !!actionAt(pointOf(event), visit, stage, teammates)),
    until,
  )
  window.addEventListener(THEME_APPLIED, wake, until)
  lessMotion.addEventListener('change', wake, until)
  const subscriptions = [
    ...[team, features, work, replay, talk].map(({ state }) => state.subscribe(restage)),
    talk.state.subscribe(({ member }, { member: before }) => member && member !== before && walkUpTo(member)),
  ]
  const sizes = new ResizeObserver(fit)
  sizes.observe(canvas)

  return () => {
    ending.abort()
    sizes.disconnect()
    for (const unsubscribe of subscriptions) unsubscribe()
    clearTimeout(beat)
    if (frame !== undefined) cancelAnimationFrame(frame)
    around.noteProgress(() => avatar.figure.point)
  }
}
