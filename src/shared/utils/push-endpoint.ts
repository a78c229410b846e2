import { PUSH_ENDPOINT_HOSTS } from "#shared/constants/alerts.ts";

/** Whether head office may send to the address: anything else would let a subscriber point it at hosts of their own. */
export function isAllowedPushEndpoint(endpoint: string): boolean {
  if (!URL.canParse(endpoint)) return false;
  const { protocol, port, username, password, hostname } = new URL(endpoint);
  if (protocol !== "https:" || port !== "" || username !== "" || password !== "") return false;
  return PUSH_ENDPOINT_HOSTS.some((host) =>
    host.startsWith(".") ? hostname.endsWith(host) && hostname.length > host.length : hostname === host,
  );
}
