import type { LanguageTable } from './translate'

export const defaultLang = 'zh_CN'

/** A language the client knows: its code, and what names it in a locale or an alias. */
export interface KnownLocale {
  lang: string
  reg: RegExp
}

/** One locale for each further language, found by the language's own code. */
const furtherLocales = `
  ja_JP ko_KR fr_FR de_DE es_ES pt_PT it_IT ru_RU ar_SA hi_IN bn_BD pa_IN jv_ID vi_VN te_IN mr_IN ta_IN
  tr_TR ur_PK pl_PL uk_UA fa_IR ms_MY id_ID th_TH nl_NL ro_RO el_GR cs_CZ hu_HU sv_SE da_DK fi_FI nb_NO
  he_IL bg_BG hr_HR sr_RS sk_SK sl_SI lt_LT lv_LV et_EE ca_ES eu_ES gl_ES is_IS ga_IE cy_GB mt_MT sq_AL
  mk_MK bs_BA hy_AM ka_GE az_AZ kk_KZ uz_UZ ky_KG tg_TJ tk_TM mn_MN km_KH lo_LA my_MM ne_NP si_LK gu_IN
  kn_IN ml_IN sw_KE am_ET so_SO zu_ZA af_ZA yo_NG fil_PH be_BY`

/** In this order the first one that fits holds. */
export const langList: readonly KnownLocale[] = [
  { lang: 'zh_CN', reg: /(zh[-_]CN|cn|zhs|Hans)/i },
  { lang: 'zh_TW', reg: /(zh[-_]HK|Hant|TW|MO|zht)/i },
  { lang: 'en_US', reg: /(en[-_]Us|en)/i },
  ...furtherLocales
    .trim()
    .split(/\s+/)
    .map(lang => ({ lang, reg: new RegExp(`(^|[^a-z])${lang.split('_')[0]}([^a-z]|$)`, 'i') })),
]

/** The known language that a name stands for, else the name itself. */
export const matchLocale = (name: string): KnownLocale | { lang: string } =>
  langList.find(({ reg }) => reg.test(name)) ?? { lang: name }

const tableIds: Record<string, string> = { en_US: 'en', zh_CN: 'zhs', zh_TW: 'zht' }

/** A language without texts of its own: every source text shows as it is. */
export const bareTable = (code: string): LanguageTable => ({ id: tableIds[code] ?? code, alias: code })
