/** Answers requests of the Zero Dizevudi screen: one channel, whose `op` names the operation. */
import type { MainBridge } from '../../../bridge/main'
import type { ZeroDizevudi } from '../../lib/apps/zeroDizevudi/zeroDizevudi'
import { answerOrRefuse, refuse } from '../../lib/base/answers'
import { type Fields, recordOf, textOf } from '../../lib/base/json/fields'
import type { PageMessage } from '../../lib/security/pages'
import type { CampaignOp } from '../../types'

export interface ZeroDizevudiFeatureNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  safeProjectPathAsync: (path: unknown) => Promise<string | null>
  campaigns: ZeroDizevudi
}

export function zeroDizevudiFeature(needs: ZeroDizevudiFeatureNeeds): void {
  const { bridge, isTrustedSender, campaigns } = needs

  async function projectOf({ folder }: Fields): Promise<string> {
    const project = await needs.safeProjectPathAsync(folder)
    if (!project) throw new Error('Pick the folder in Nuvro first.')
    return project
  }

  const operations: Record<CampaignOp, (asked: Fields, id: string) => Promise<unknown>> = {
    status: campaigns.status,
    list: campaigns.list,
    view: (_, id) => campaigns.view(id),
    engines: campaigns.engines,
    'world-lab': campaigns.worldLab,
    'set-world-lab': asked =>
      campaigns.setWorldLab({ slug: textOf(asked.slug), public: asked.public === true }),
    roster: (_, id) => campaigns.roster(id),
    'set-member': ({ member, engine, model }, id) =>
      campaigns.setMember(id, textOf(member), textOf(engine), textOf(model)),
    run: ({ engine, shifts }, id) =>
      campaigns.run(id, textOf(engine), shifts === undefined ? undefined : shifts === true),
    judge: (_, id) => campaigns.judgeNow(id),
    answer: ({ askId, text }, id) => campaigns.answer(id, textOf(askId), text),
    seen: ({ key }, id) => campaigns.seen(id, textOf(key)),
    control: ({ verb }, id) => campaigns.control(id, textOf(verb)),
    talk: ({ member, message, history }, id) => campaigns.talk(id, textOf(member), message, history),
    note: ({ rule }, id) => campaigns.note(id, rule),
    inspect: async asked => campaigns.inspect(await projectOf(asked)),
    start: async asked => campaigns.start(await projectOf(asked), asked),
    draft: async asked => campaigns.draft(await projectOf(asked), asked.goal),
  }

  bridge.handle('zeroDizevudi', (payload, message) =>
    answerOrRefuse(async () => {
      if (!isTrustedSender(message)) return refuse('untrusted sender')
      const asked = recordOf(payload)
      const op = textOf(asked.op)
      if (Object.hasOwn(operations, op))
        return { ok: true, ...recordOf(await operations[op as CampaignOp](asked, textOf(asked.id))) }
      await projectOf(asked)
      return refuse('Unknown Zero Dizevudi request.')
    }),
  )
}
