/// <reference types="vite/client" />

interface ViteTypeOptions {
  strictImportMetaEnv: unknown
}

/** `.env.example` explains each setting. */
interface ImportMetaEnv {
  readonly VITE_SERVICE_URL?: string
  readonly VITE_API_URL?: string
  readonly VITE_SOCKET_URL?: string
  readonly VITE_PROBE_URL?: string
  readonly VITE_CDN_URL?: string
  readonly VITE_OBS_URL?: string
  readonly VITE_CDN_HOSTS?: string
  readonly VITE_DEVICE_CODE_URL?: string
  readonly VITE_MAP_TILES?: string
  readonly VITE_MAP_KEY?: string
  readonly VITE_MAP_CENTER?: string
  readonly VITE_DEFAULT_PLACE?: string
  readonly VITE_DEFAULT_SCHOOL?: string
  readonly VITE_SOFTNAME?: string
  readonly VITE_TORVANE_IDS?: string
  readonly VITE_PELLABY_IDS?: string
  readonly VITE_DORRIMEL_IDS?: string
  readonly VITE_DORRIMEL_URL?: string
  readonly VITE_EDITION_LEVEL?: string
  readonly VITE_SCHOOL_ID?: string
  readonly VITE_PACKAGE?: string
  readonly VITE_TEST_ACCOUNT?: string
  readonly VITE_CLIENT_MARK?: string
  readonly VITE_OFFICE_VIEWER_URL?: string
  readonly VITE_COMPANY?: string
  readonly VITE_COMPANY_SHORT?: string
  readonly VITE_FILING_NUMBER?: string
  readonly VITE_FILING_URL?: string
  readonly VITE_SERVICE_PHONE?: string
  readonly VITE_PARENT_PASSWORD?: string
  readonly VITE_TEACHER_PASSWORD?: string
  readonly VITE_FALLBACK_CLASS?: string
}
