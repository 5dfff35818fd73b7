const env = import.meta.env
const here = globalThis.location?.origin

/**
 * What each house decides for itself when it builds the application, by VITE_... in its environment.
 * An empty value switches off what it serves.
 */
export const settings = {
  /** Servers as others reach them, without a slash at the end. */
  server: env.VITE_SERVER || here,
  testServer: env.VITE_TEST_SERVER || here,
  developmentServer: env.VITE_DEVELOPMENT_SERVER || here,

  /** The account of those who help: the server's own pages know it by a cookie. */
  supportEmail: env.VITE_SUPPORT_EMAIL ?? '',
  /** Measurement id of the web analytics account. */
  analyticsId: env.VITE_ANALYTICS_ID ?? '',
  captchaSiteKey: env.VITE_CAPTCHA_SITE_KEY ?? '',

  /** Pages of the phone apps in their stores. */
  androidStore: env.VITE_ANDROID_STORE ?? '',
  iosStore: env.VITE_IOS_STORE ?? '',

  shareFacebook: env.VITE_SHARE_FACEBOOK ?? 'https://www.facebook.com',
  shareTwitter: env.VITE_SHARE_TWITTER ?? 'https://twitter.com',
  shareLinkedIn: env.VITE_SHARE_LINKEDIN ?? 'https://www.linkedin.com',
  sharePinterest: env.VITE_SHARE_PINTEREST ?? 'https://www.pinterest.com',
  shareReddit: env.VITE_SHARE_REDDIT ?? 'https://www.reddit.com',
  shareTumblr: env.VITE_SHARE_TUMBLR ?? 'https://www.tumblr.com',
}
