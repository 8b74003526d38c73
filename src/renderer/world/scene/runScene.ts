/**
 * The life on the canvas. It draws at the display's rate only while somebody walks, a few times a second while somebody
 * works, and not at all while the window is hidden.
 */
import { hashOf } from '../../../lib/world/scene/random'
import { BENCHES, distance, isInVillage, type Point, START } from '../../../lib/world/scene/village'
import { LONGEST_FRAME_SECONDS, stepWalker, type Walker } from '../../../lib/world/scene/walking'
import { chunkAt, chunkName, type Landmark, landmarkOf } from '../../../lib/world/scene/wilderness'
import type { WorldMember } from '../../../types'
import { THEME_APPLIED } from '../../look/theme'
import type { Visit } from '../model/visit'
import { borderTrees } from './art/villagePicture'
import { createAvatar, facingOf, isMovementKey } from './avatar'
import { type Camera, createSceneDrawer, type Frame } from './drawScene'
import { actionAt, actionNear, stageOf } from './stage'

const IDLE_BEAT_MS = 333
/** In seconds: how often a teammate without work takes a few steps, and how long they stay away. */
const STROLL = { every: 48, lasts: 8 }

export interface SceneListeners {
  onMoved(): void
  onDiscovery(landmark: Landmark): void
  /** In radians; nothing while the avatar is in the village. */
  onBearingHome(angle: number | undefined): void
}

/** Answers what ends it. */
export function runScene(canvas: HTMLCanvasElement, visit: Visit, listeners: SceneListeners): () => void {
  const { around, team, features, work, replay, talk } = visit
  const seed = around.projectId
  const trees = borderTrees()
  const drawScene = createSceneDrawer(canvas.getContext('2d', { alpha: false })!, seed, trees)
  const lessMotion = matchMedia('(prefers-reduced-motion: reduce)')
  const { x, y } = around.state.getState().progress
  const avatar = createAvatar({ x, y })
  const walkers = new Map<WorldMember, Walker>()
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
    teammates = stage.teammates.map(({ item, spot }, at) =>
      moveTeammate(item, spot, BENCHES[at]!, seconds, clock),
    )
    moveAvatar(seconds)
    camera.x = Math.round(avatar.figure.point.x - camera.width * 0.42)
    camera.y = Math.round(avatar.figure.point.y - camera.height * 0.46)
    const isDusk = document.documentElement.classList.contains('dark')
    if (camera.width) drawScene({ camera, stage, avatar: avatar.figure, teammates, clock, isDusk })

    const isMoving = avatar.isUnderWay() || [avatar.figure, ...teammates].some(({ isWalking }) => isWalking)
    lastFrameAt = isMoving ? now : undefined
    if (isMoving) wake()
    else if (clock && teammates.length > 0) beat = setTimeout(wake, stage.working.size ? IDLE_BEAT_MS : 2000)
  }

  function moveTeammate(member: WorldMember, home: Point, bench: Point, seconds: number, clock: number) {
    const isStrolling =
      clock > 0 && member !== stage.selected && (clock + hashOf(member.slug)) % STROLL.every < STROLL.lasts
    const places = { home, bench, stroll: { x: home.x + (home.x < START.x ? 80 : -80), y: home.y + 48 } }
    const key = stage.working.has(member.slug) ? 'bench' : isStrolling ? 'stroll' : 'home'
    const before = walkers.get(member) ?? { point: home, destination: 'home', route: [] }
    // Less motion may be asked for in the middle of a walk.
    const walker = stepWalker(
      clock ? before : { ...before, destination: '' },
      key,
      places[key],
      seconds,
      !clock,
    )
    walkers.set(member, walker)
    const isWalking = walker.route.length > 0
    return {
      member,
      point: walker.point,
      isWalking,
      facing: isWalking ? facingOf(before.point, walker.point) : 'down',
    } as const
  }

  function moveAvatar(seconds: number): void {
    const { figure } = avatar
    const wasWalking = figure.isWalking
    const standing = stage.teammates.filter(({ item }) => walkers.get(item)?.destination === 'home')
    avatar.step(seconds, { seed, trees, footprints: [...standing, ...stage.beds].map(({ spot }) => spot) })
    const { point } = figure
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
    // No release is told of a key that goes up under Command.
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
    for (const member of walkers.keys())
      if (!stage.teammates.some(({ item }) => item === member)) walkers.delete(member)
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
  const subscriptions = [team, features, work, replay].map(({ state }) => state.subscribe(restage))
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
