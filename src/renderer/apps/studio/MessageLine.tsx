import type { StudioMessage } from './askStudio'

export const MessageLine = ({ message, isError }: StudioMessage) => (
  <p className="apps-studio-message" role="status" data-error={isError || undefined}>
    {message}
  </p>
)
