const SENTENCES = {
  signed_out: 'Sign in to load your cloud businesses.',
  identity_unknown: 'Could not verify the signed-in account identity.',
  membership_unavailable: 'Could not verify cloud business membership.',
  invalid_selection: 'Choose an existing local project and cloud business.',
  not_authorized: 'This business is not in your current authorized cloud businesses.',
  workspace_missing: 'This business has no canonical cloud workspace binding yet.',
  invalid_project: 'Choose a registered local project.',
  business_already_linked: 'This business is already connected to another local project.',
  binding_limit: 'Up to three local projects can be connected. Disconnect one before adding another.',
  account_changed: 'The signed-in account changed. Reload your businesses before connecting.',
  save_failed: 'Could not save the local binding.',
  unsafe_artifact_path:
    'Use a relative .md, .txt or .json artifact path without hidden, credential or configuration files.',
  artifact_size: 'Artifact text must be at most 256 KB.',
  artifact_secret: 'This artifact appears to contain a credential. Remove it before publishing.',
  binding_missing: 'Connect this registered local project to a cloud business first.',
  different_account: 'This connection belongs to another account.',
  membership_changed: 'Business membership or workspace binding changed. Reconnect before publishing.',
  changed_elsewhere: 'Its copy in the workspace says something else, so nothing was sent.',
  publish_unconfirmed: 'The server rejected this artifact. Check the cloud workspace before retrying.',
  publish_uncertain: 'No server acknowledgement received. Check the cloud workspace before retrying.',
}

export interface BusinessFailure {
  ok: false
  code: keyof typeof SENTENCES
  error: string
}

/** Why a project can't be bound to a business, or can't publish there. Without words of its own it has the usual ones. */
export const failure = (code: BusinessFailure['code'], error = ''): BusinessFailure => ({
  ok: false,
  code,
  error: error || SENTENCES[code],
})
