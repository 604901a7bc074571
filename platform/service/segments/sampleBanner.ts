import type { Translate } from '../pages/language'

/** A banner of the company, as its administrator would have uploaded it. */
export const sampleBanner = (
  t: Translate,
): string => `<svg xmlns="http://www.w3.org/2000/svg" width="808" height="144" viewBox="0 0 808 144">
<linearGradient id="g"><stop stop-color="#e4ebfb"/><stop offset="1" stop-color="#c7daf6"/></linearGradient>
<path fill="url(#g)" d="M0 0h808v144H0z"/><circle cx="690" cy="40" r="120" fill="#bed3f4" opacity=".6"/>
<g font-family="-apple-system,'PingFang SC','Microsoft YaHei UI','Noto Sans CJK SC',sans-serif">
<text x="40" y="64" font-size="24" font-weight="600" fill="#1f2c4d">${t('差旅报销，一张表单就够了')}</text>
<text x="40" y="94" font-size="13" fill="#4a5a7c">${t('在线填写，部门负责人审批，进度随时可查')}</text></g>
<g fill="#fff"><rect x="536" y="40" width="130" height="110" rx="8"/></g>
<g fill="#3f70d0"><rect x="550" y="56" width="54" height="6" rx="3"/></g>
<g fill="#c2d0e8"><rect x="550" y="74" width="100" height="4" rx="2"/><rect x="550" y="88" width="100" height="4" rx="2"/>
<rect x="550" y="112" width="30" height="5" rx="2"/></g>
<rect x="642" y="16" width="66" height="112" rx="9" fill="#fff" stroke="#26406e" stroke-width="4"/>
<rect x="662" y="46" width="26" height="24" rx="3" fill="#d9e5f8"/><rect x="657" y="98" width="36" height="12" rx="6" fill="#3f70d0"/>
<circle cx="732" cy="102" r="17" fill="#2b9a66"/><path fill="none" stroke="#fff" stroke-width="3.5" stroke-linecap="round" stroke-linejoin="round" d="m724 102 6 6 11-11"/>
</svg>`
