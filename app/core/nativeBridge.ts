/** The phone's native part behind one set of operations. */
export const nativeBridge = {
  isApp: () => false,
  getPlatform: (): 'ios' | 'android' | 'web' => 'web',
  getPersistence: (_key: string): string | null | undefined => null,
  setPersistence(_key: string, _value: unknown) {},
  onPageFinished() {},
}
