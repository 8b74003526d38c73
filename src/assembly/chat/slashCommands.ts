import { slashCommandsFeature } from '../../features/chat/slashCommands'
import type { Areas } from '..'

export function assembleSlashCommands({ account, launch, security, skills }: Areas): void {
  slashCommandsFeature({
    bridge: security.bridge,
    places: { homeDir: launch.home, isTrusted: security.folderTrust.isTrusted },
    skills,
    offersFixes: async () =>
      Boolean((await account.getConfigPayloadAsync({ includeCli: false })).internalBuild),
  })
}
