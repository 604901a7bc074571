import { type Fields, textOf } from '#common/json'

/** Where somebody stands in the company, and with his name before it. */
export function getStaffName(staff: Fields): { subTitle: string; subPopTitle: string } {
  const { org_id_name, dept_id_name, job_id_name, post_id_name, job_grade_id_ame } = staff
  const places = [org_id_name, dept_id_name, job_id_name, post_id_name, job_grade_id_ame]
    .map(textOf)
    .filter(Boolean)
  return { subTitle: [textOf(staff.staff_id_name), ...places].join(' / '), subPopTitle: places.join(' / ') }
}
