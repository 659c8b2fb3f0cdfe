import { PARENT_PASSWORD } from './classes/students.ts'

/** What the app has to know about the demo school and its maker. `.env.example` explains each setting. */
export const SETTINGS = {
  VITE_PARENT_PASSWORD: PARENT_PASSWORD,
  VITE_COMPANY: '维尔默教育科技',
  VITE_COMPANY_SHORT: '维尔默',
  VITE_FILING_NUMBER: '示ICP备20260001号-1A',
  VITE_FILING_URL: 'https://beian.example.org',
  VITE_SERVICE_PHONE: '400-000-2026',
}
