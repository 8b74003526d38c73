/**
 * The models that we can run on a Mac, and whether this Mac has enough room. Nothing here creates or starts anything.
 */
import { statfs } from 'node:fs/promises'
import { totalmem } from 'node:os'
import { dirname, resolve } from 'node:path'
import type { LocalModelFit } from '../../../types'
import type { Settings } from '../../application/settings'
import { codeOf } from '../../base/errors'
import { unique } from '../../base/lists'
import type { Machine } from '../../base/machine'
import {
  HOME_PLAYER_BACKEND,
  HOME_PLAYER_MODEL,
  HOME_PLAYER_NAME,
  HOME_PLAYER_SIZE_BYTES,
  HOME_PLAYER_SLUG,
} from '../identity'

const GIB = 1024 ** 3

/** The three budgets are our own policy, not the model makers' promise. */
export const LOCAL_MODELS = [
  {
    id: HOME_PLAYER_MODEL,
    teammate: HOME_PLAYER_NAME,
    memberSlug: HOME_PLAYER_SLUG,
    backend: HOME_PLAYER_BACKEND,
    runtime: 'mlx-lm',
    name: 'Qwen3 4B Instruct 2507',
    quantization: '4-bit',
    version: '2507',
    baseModel: 'Qwen/Qwen3-4B-Instruct-2507',
    license: 'Apache-2.0',
    convertedWith: 'mlx-lm 0.26.2',
    weightsPinned: true,
    downloadBytes: HOME_PLAYER_SIZE_BYTES,
    minimumMemoryBytes: 8 * GIB,
    recommendedMemoryBytes: 16 * GIB,
    minimumFreeDiskBytes: 5 * GIB,
    compatibilityPolicy:
      'Apple Silicon Mac; 8 GiB RAM minimum, 16 GiB recommended; 5 GiB free for installation and temporary runtime files.',
  },
] as const

type Hardware = LocalModelFit['hardware']

export const isAppleSilicon = ({ platform, arch }: Pick<Hardware, 'platform' | 'arch'>): boolean =>
  platform === 'darwin' && arch === 'arm64'

/** The catalog with addresses and revisions from the settings. */
export function describeLocalModels({
  site,
  revision,
  baseRevision,
}: Settings['homeModel']): LocalModelFit['models'] {
  const page = (path: string) => site && `${site}/${path}`
  return LOCAL_MODELS.map(model => ({
    ...model,
    modelCardUrl: page(model.id),
    baseModelCardUrl: page(model.baseModel),
    licenseUrl: baseRevision && page(`${model.baseModel}/blob/${baseRevision}/LICENSE`),
    baseObservedRevision: baseRevision,
    observedRevision: revision,
    downloadRevision: revision,
  }))
}

/** A setup writes to several folders, perhaps on different disks. All their problems are reported together. */
export async function localHomeFit(
  machine: Machine,
  places: string[],
  inspect = inspectLocalHardware,
): Promise<Omit<LocalModelFit, 'models'>> {
  const found = await Promise.all(places.map(place => inspect(machine, place)))
  const fits = found.map(hardware => localModelCompatibility(hardware))
  const reasons = new Map(fits.flatMap(fit => fit.reasons).map(reason => [reason.code, reason]))
  return {
    hardware: found[0]!,
    compatible: reasons.size === 0,
    reasons: [...reasons.values()],
    warnings: unique(fits.flatMap(fit => fit.warnings)),
  }
}

export const inspectLocalHardware = async (machine: Machine, storagePath: string): Promise<Hardware> => ({
  platform: machine.platform,
  arch: machine.arch,
  chip: await machine.chip(),
  totalMemoryBytes: totalmem(),
  ...(await freeSpaceAt(resolve(storagePath))),
})

export function localModelCompatibility(hardware: Hardware, modelId: string = LOCAL_MODELS[0].id) {
  const model = LOCAL_MODELS.find(({ id }) => id === modelId)
  if (!model) {
    const reasons = [{ code: 'unknown_model', message: 'This model is not in the managed local catalog.' }]
    return { compatible: false, modelId, reasons, warnings: [] }
  }
  const memory = hardware.totalMemoryBytes ?? 0
  const { freeDiskBytes: disk, chip } = hardware
  // biome-ignore format: one rule a line
  const rules = [
    [!isAppleSilicon(hardware) || !/^apple\b/i.test(chip.trim()), 'unsupported_chip', 'Olni requires an Apple Silicon Mac running the native arm64 app.'],
    [!(memory > 0), 'memory_unknown', 'The Mac memory capacity could not be checked.'],
    [memory > 0 && memory < model.minimumMemoryBytes, 'insufficient_memory', 'Olni requires at least 8 GiB of memory.'],
    [disk === null, 'disk_unknown', 'Free space on the installation volume could not be checked.'],
    [disk !== null && disk < model.minimumFreeDiskBytes, 'insufficient_disk', 'Free at least 5 GiB on the installation volume before installing Olni.'],
  ] as const
  const reasons = rules.flatMap(([applies, code, message]) => (applies ? [{ code, message }] : []))
  const isTight = memory >= model.minimumMemoryBytes && memory < model.recommendedMemoryBytes
  const warnings = isTight
    ? ['16 GiB of memory is recommended; other open apps and conversation length affect performance.']
    : []
  return { compatible: reasons.length === 0, modelId, reasons, warnings }
}

/** A missing folder is measured at its nearest existing parent. */
async function freeSpaceAt(storagePath: string): Promise<Pick<Hardware, 'freeDiskBytes' | 'storagePath'>> {
  try {
    const { bavail, bsize } = await statfs(storagePath)
    return { freeDiskBytes: bavail * bsize, storagePath }
  } catch (error) {
    const parent = dirname(storagePath)
    const isAbsent = ['ENOENT', 'ENOTDIR'].includes(codeOf(error))
    return isAbsent && parent !== storagePath ? freeSpaceAt(parent) : { freeDiskBytes: null, storagePath }
  }
}
