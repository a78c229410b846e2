/**
 * Chromium opens no page on a scheme of ours, and `https://-` works. So the browser sees `https:` wherever the host says
 * `app:`. Ours are the hosts without a dot (`-`, `library`): no site on the network has such a name, and what a page asks
 * of any other host is refused.
 */
export const toBrowser = (url: string): string => url.replace(/^app:\/\//, "https://");

export const toHost = (url: string): string => (isOurs(url) ? url.replace(/^https:\/\//, "app://") : url);

export const isOurs = (url: string): boolean => /^(https|app):\/\/(?!localhost\b)[^./?#:@]+([/?#]|$)/.test(url);

/**
 * An image may name its `app:` address as it is: that request reaches us too. But the browser knows no hosts in such
 * addresses, so a policy has to allow the scheme beside the swapped address.
 */
export const toBrowserHeader = (value: string): string => value.replace(/\bapp:\/\/([^\s;,]+)/g, "https://$1 app:");

/** What a window shows until its page is there. */
export const BLANK_PAGE = "https://-/.shell/window";
