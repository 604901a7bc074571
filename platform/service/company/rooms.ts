/** Where the company meets, as members book it. */
export const meetingRooms = ['三楼小会议室', '四楼会议室', '五楼多功能厅', '六楼天狼星会议室']
