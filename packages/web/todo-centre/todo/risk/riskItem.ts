/** A mark that the company gives to-dos. */
export interface RiskCategoryItem {
  /** The tag's id; "all" stands for every kind of risk, "-1" for the risk check. */
  key: string
  label: string
  count?: number
  tagColor?: string
}
