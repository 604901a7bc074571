/**
 * Builds the list of applications from rows of code, Chinese name, English name and icon; the code
 * also ends the address, so survey leads to /static/apps/survey and shows list-check.svg.
 */
const offered = [
  ['attendance', '考勤打卡', 'Attendance', 'clock-check'],
  ['approval', '审批中心', 'Approvals', 'rubber-stamp'],
  ['expenses', '费用报销', 'Expenses', 'receipt'],
  ['meeting-rooms', '会议室预订', 'Meeting rooms', 'door'],
  ['survey', '问卷调查', 'Surveys', 'list-check'],
  ['training', '培训学习', 'Training', 'school'],
] as const

/** What the company offers to its members, from the service at that address. */
export const applications = (url: string) =>
  offered.map(([serviceCode, serviceName, english, icon]) => ({
    serviceCode,
    serviceName,
    serviceNameMultiLangText: { zh_CN: serviceName, en_US: english },
    serviceIcon: `${url}/static/icons/${icon}.svg`,
    serviceType: 1,
    url: `${url}/static/apps/${serviceCode}`,
  }))
