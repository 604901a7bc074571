import { type Row, inYuan } from '../../company/sheets/read'

/** What a month's pay above the allowance is taxed with: up to, rate, less. */
const rates = [
  [3_000, 0.03, 0],
  [12_000, 0.1, 210],
  [25_000, 0.2, 1_410],
  [Infinity, 0.25, 2_660],
] as const

function taxOn(income: number): number {
  const taxed = Math.max(0, income - 5_000)
  const [, rate, less] = rates.find(([upTo]) => taxed <= upTo)!
  return taxed * rate - less
}

/** A member's pay in one of the last months, with all that is kept back. */
export function payslip(member: number, month: string, monthsAgo: number): Row {
  const base = 13_000 + ((member * 37) % 9) * 1_000
  const bonus = base * (monthsAgo % 3 === 0 ? 0.15 : 0.1)
  const meals = 600
  const gross = base + bonus + meals
  const kept = [
    ['养老保险', base * 0.08],
    ['医疗保险', base * 0.02],
    ['失业保险', base * 0.005],
    ['住房公积金', base * 0.12],
  ] as const
  const insured = kept.reduce((sum, [, value]) => sum + value, 0)
  const tax = taxOn(gross - insured)
  const lines: [string, number][] = [
    ['基本工资', base],
    ['绩效奖金', bonus],
    ['餐费补贴', meals],
    ...kept.map(([name, value]): [string, number] => [name, -value]),
    ['个人所得税', -tax],
    ['实发工资', gross - insured - tax],
  ]
  return {
    cells: [month, inYuan(gross), inYuan(gross - insured - tax)],
    facts: lines.map(([name, value]) => [name, inYuan(value)]),
  }
}
