import { $eventbus } from './eventbus'

/** Shows a conversation, which gets its row in the list when it has none. */
export const openConversation = ({ id, type }: { id: string; type: string }) =>
  void $eventbus.$emit('goToMessage', { id, type, stick: true })
