// Settings for the account's pages. They aren't in `base.ts`, which is loaded with the first screen.
const env = import.meta.env

export const maker = {
  company: env.VITE_COMPANY || '维尔默教育科技',
  shortName: env.VITE_COMPANY_SHORT || '维尔默',
  filingNumber: env.VITE_FILING_NUMBER || '示ICP备20260001号-1A',
  filingUrl: env.VITE_FILING_URL || 'https://beian.example.org',
  servicePhone: env.VITE_SERVICE_PHONE || '400-000-2026',
}
