/**
 * Chromium cannot open a page on a custom scheme, but `https://-` works, so the browser sees `https:` wherever the host
 * uses `app:`. Our host names have no dot (`-`, `library`), so they cannot clash with a real site. Requests to any
 * other host are refused.
 */
export const toBrowser = (url: string): string => url.replace(/^app:\/\//, "https://");

export const toHost = (url: string): string => (isOurs(url) ? url.replace(/^https:\/\//, "app://") : url);

export const isOurs = (url: string): boolean => /^(https|app):\/\/(?!localhost\b)[^./?#:@]+([/?#]|$)/.test(url);

/**
 * An image may use its `app:` address directly, and we intercept that request too. The browser does not parse hosts in
 * such addresses, so a policy must allow the whole scheme as well as the `https:` address.
 */
export const toBrowserHeader = (value: string): string => value.replace(/\bapp:\/\/([^\s;,]+)/g, "https://$1 app:");

/** What a window shows until its page has loaded. */
export const BLANK_PAGE = "https://-/.shell/window";
