import { ownTenant } from './tenantOf'

/** Where the company meets, as members book it. */
export const meetingRooms = ['三楼小会议室', '四楼会议室', '五楼多功能厅', '六楼天狼星会议室']

const partnerRooms = ['联合实验室', '路演厅']

export const roomsOf = (tenant: string): string[] => (tenant === ownTenant ? meetingRooms : partnerRooms)
