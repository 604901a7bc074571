import { notBuiltOperations } from '../notBuilt'
import type { LaterMessages } from './records'

export const laterMessages = (): LaterMessages => ({
  ...notBuiltOperations<LaterMessages>('MessageCache', [
    'updateLaterEvents',
    'removeLaterEvents',
    'getLaterEvent',
    'getLaterMessageIds',
    'addLaterMessage',
    'finishLaterMessage',
    'getLaterMessageList',
    'getLaterCount',
    'handleAllLaterMessage',
  ]),
  laterEvents: new Map(),
  laterMessages: new Map(),
})
