/** What the partner's applications hold: a small house that has just begun. */
export const tables: Record<string, string> = {
  documents: `文号 | 标题 | 日期
蓝海创〔{year}〕6 号 | 关于开放联合实验室的通知 | {day-11}
  联合实验室自下周一起向各成员单位开放，工作日 9:00 至 20:00。首次使用请提前一天预约，并完成十分钟的安全说明。
  | 签发 | 陈思琪
蓝海创〔{year}〕5 号 | 第二批孵化项目评选结果 | {day-27}
  经评审，“冷链随行”“校园快修”两个项目入选，孵化期六个月，每个项目配一位导师。
  | 签发 | 陈思琪`,

  budget: `项目 | 全年预算 | 已使用
项目孵化 | 300,000 元 | 45 %
  | 负责人 | 陈思琪
  | 已支出 | 135,000 元
  | 剩余 | 165,000 元
场地与活动 | 120,000 元 | 38 %
  | 负责人 | 褚文轩
  | 已支出 | 45,600 元
  | 剩余 | 74,400 元`,
}

/**
 * Laid out as `readArticles` takes it: lines go in pairs, a title and then its text. One blank or
 * extra line would shift the pairs after it and turn answers into titles.
 */
export const articles: Record<string, string> = {
  knowledge: `怎么预约联合实验室？
在“会议室预订”中选择联合实验室，提前一天即可。
怎么申报孵化项目？
准备两页以内的项目介绍，发给陈思琪，每月底评审一次。`,
}
