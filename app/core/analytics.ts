/** Events and page views for the web analytics tag or the phone's native part, and for the server. */
export const analyticsService = {
  sendEvent(_name: string, _a?: string, _b?: string, _c?: string) {},
  sendFirstEvent(_name: string, _a?: string, _b?: string, _c?: string) {},
  sendPageView(_path: string) {},
}
