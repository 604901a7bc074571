import { notBuiltOperations } from '../notBuilt'
import type { UrgentMessages } from './records'

export const urgentMessages = (): UrgentMessages =>
  notBuiltOperations<UrgentMessages>('MessageCache', [
    'filterUrgentMsg',
    'processUrgentInfo',
    'urgentMessage',
    'markUrgentMessageRead',
    'getUrgentMessageReadState',
    'getUrgents',
    'getUrgentCount',
  ])
