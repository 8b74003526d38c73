import { nuvro2DesktopContractCases } from '../../../src/lib/cloudEngine/contract/cases'
import { asCloud } from '../../fakes/backend/routes/cloudEngine'
import { runSelfTests, type SelfTestPlace } from '../../support/selfTests'

async function layWorkspace({ env, project, write, signIn }: SelfTestPlace): Promise<void> {
  env.TARQUEN_BACKEND_URL = asCloud((await signIn()).url)
  write('garden/package.json', {})
  Object.assign(env, { TARQUEN_CWD: project.path, TARQUEN_SHOW_INTERNAL_RECEIPTS: '1' })
}

runSelfTests({
  'the cloud engine keeps its contract in every case': {
    name: 'NUVRO2_DESKTOP_CONTRACT',
    prepare: layWorkspace,
    result: { ok: true, results: { length: 18 } },
  },
  'and through the composer, for each kind of prompt and each tier': {
    name: 'NUVRO2_DESKTOP_UI_CONTRACT',
    async prepare(place) {
      await layWorkspace(place)
      for (const { id, title, backend, ready } of nuvro2DesktopContractCases())
        place.saveChat(title, ['Are you there?', ready], { id, backend })
      place.env.TARQUEN_NUVRO2_DESKTOP_UI_CONTRACT_CASE_IDS =
        't_nuvro2_ui_max_capability, t_nuvro2_ui_pro_casual_hey,t_nuvro2_ui_fast_inventory,'
    },
    result: { ok: true, results: [{ kind: 'inventory' }, { kind: 'casual' }, { kind: 'capability' }] },
  },
})
