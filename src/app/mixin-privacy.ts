export interface PrivacyConsent {
  /** Whether the person agreed to the privacy terms; with `show` they are asked unless they did. */
  isPrivacy(show?: boolean): Promise<boolean>
}

declare module './app' {
  interface App extends PrivacyConsent {}
}
