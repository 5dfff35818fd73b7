const here = globalThis.location?.origin

/**
 * What each house decides for itself when it builds the application, by VITE_... in its environment.
 * An empty value switches off what it serves.
 */
export const settings = {
  /** Servers as others reach them, without a slash at the end. */
  server: import.meta.env.VITE_SERVER || here,
  testServer: import.meta.env.VITE_TEST_SERVER || here,
  developmentServer: import.meta.env.VITE_DEVELOPMENT_SERVER || here,

  /** The account of those who help: the server's own pages know it by a cookie. */
  supportEmail: import.meta.env.VITE_SUPPORT_EMAIL ?? '',
  /** Measurement id of the web analytics account. */
  analyticsId: import.meta.env.VITE_ANALYTICS_ID ?? '',

  /** Pages of the phone apps in their stores. */
  androidStore: import.meta.env.VITE_ANDROID_STORE ?? '',
  iosStore: import.meta.env.VITE_IOS_STORE ?? '',

  shareFacebook: import.meta.env.VITE_SHARE_FACEBOOK ?? 'https://www.facebook.com',
  shareTwitter: import.meta.env.VITE_SHARE_TWITTER ?? 'https://twitter.com',
  shareLinkedIn: import.meta.env.VITE_SHARE_LINKEDIN ?? 'https://www.linkedin.com',
  sharePinterest: import.meta.env.VITE_SHARE_PINTEREST ?? 'https://www.pinterest.com',
  shareReddit: import.meta.env.VITE_SHARE_REDDIT ?? 'https://www.reddit.com',
  shareTumblr: import.meta.env.VITE_SHARE_TUMBLR ?? 'https://www.tumblr.com',
}
