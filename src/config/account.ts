// Settings for the account's pages, which don't show what is left empty. They aren't in `base.ts`, which is loaded
// with the first screen.
const env = import.meta.env

export const maker = {
  company: env.VITE_COMPANY || '',
  shortName: env.VITE_COMPANY_SHORT || '',
  filingNumber: env.VITE_FILING_NUMBER || '',
  filingUrl: env.VITE_FILING_URL || '',
  servicePhone: env.VITE_SERVICE_PHONE || '',
}
