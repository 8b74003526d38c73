import { evaluateDesktopDenyRule } from '../../engines/qv/permissionRules'

/** Why a model may not change this file or run this command; null when it may. */
export type ChangeGate = (
  type: string,
  target: string,
  turn: { workDir: string; planMode?: boolean },
) => Promise<string | null>

export const createChangeGate =
  (homeDir: string): ChangeGate =>
  async (type, target, { workDir, planMode }) =>
    planMode
      ? `Plan mode is read-only (blocked ${type}).`
      : evaluateDesktopDenyRule(type, target, workDir, { homeDir })
