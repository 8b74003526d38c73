import { shellQuote } from '../../base/text/shellQuote'
import { readMemberCloudLink } from '../../members/cloudHands/cloudLink'

/** How a member that is linked to a cloud business reaches its computer; nothing for any other. */
export async function memberCloudPromptLines(member: string, sourceRoot: string, cloudScript: string) {
  const link = await readMemberCloudLink(sourceRoot, member)
  if (!link) return []
  const tool = `node ${shellQuote(cloudScript)} --root ${shellQuote(sourceRoot)} --member ${member}`
  return [
    `You are linked to the cloud computer of the business "${link.business}". When the goal needs work there, use only this tool:`,
    `- ${tool} run "<command>" runs a command there. It ends after 30 seconds: start long jobs with nohup and look at them later.`,
    `- ${tool} ls [path] and ${tool} cat <path> read files, with paths relative to the cloud project folder.`,
    '- The tool reaches that one business only, wakes its computer when it sleeps, and logs every call for the owner. Waking costs credits, so work that belongs in your checkout stays there.',
    '- The authority brakes apply there too: nothing on the cloud computer may deploy, spend money or contact customers. What you did there belongs in your proof.',
  ]
}
