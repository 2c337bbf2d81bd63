/** The browser's own storage of small settings, as texts. It reaches the disk late: what a crash must not take is for `lasting`. */
export class LocalStorage {
  set(key: string, value: unknown): void {
    localStorage.setItem(key, String(value));
  }

  get(key: string): string | null {
    return localStorage.getItem(key);
  }

  setObj(key: string, value: unknown): void {
    localStorage.setItem(key, JSON.stringify(value));
  }

  /** Null when the key is absent, false when its text is no JSON. */
  getObj(key: string): unknown {
    const text = this.get(key);
    if (text === null) return null;
    try {
      return JSON.parse(text);
    } catch {
      console.log(`Error getting local storage object with key: ${key}`);
      return false;
    }
  }

  has(key: string): boolean {
    return this.get(key) !== null;
  }

  remove(key: string): void {
    localStorage.removeItem(key);
  }

  getKeys(): string[] {
    return Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index)).filter(
      (key) => key !== null,
    );
  }

  clear(): void {
    localStorage.clear();
  }
}
