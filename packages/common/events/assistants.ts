/*
 * Types the values of assistant events; all carry a single value except `onRefreshAgentMessage`,
 * which is a bare signal.
 */
import type { Attributes, Push } from '../records'

export interface AssistantsEvents {
  transparentMessageToCopilot: [push: Push]
  onSecretaryMessages: [push: { event: string; data: unknown }]
  onCommandDigitalListChange: [attributes: Attributes]
  onSendMessageToAgent: [message: { type: string; data: unknown }]
  onRefreshAgentMessage: []
}
