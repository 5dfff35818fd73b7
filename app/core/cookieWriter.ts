export const cookieWriter = {
  /** Writes a cookie of the whole site that ends with the browser; false when it could not. */
  set(name: string, value: unknown) {
    if (value === null || value === undefined) return false
    const text = typeof value === 'object' ? JSON.stringify(value) : String(value)
    const secure = location.protocol === 'https:' ? '; Secure' : ''
    try {
      if (name) document.cookie = `${name}=${encodeURIComponent(text)}; path=/${secure}; SameSite=Lax`
      return true
    } catch {
      return false
    }
  },
}
