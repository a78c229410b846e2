import { PUSH_ENDPOINT_HOSTS } from "#shared/constants/alerts.ts";

/** Whether head office may send to the address. Without this check a subscriber could point it at any host. */
export function isAllowedPushEndpoint(endpoint: string): boolean {
  if (!URL.canParse(endpoint)) return false;
  const { protocol, port, username, password, hostname } = new URL(endpoint);
  if (protocol !== "https:" || port !== "" || username !== "" || password !== "") return false;
  return PUSH_ENDPOINT_HOSTS.some((host) =>
    host.startsWith(".") ? hostname.endsWith(host) && hostname.length > host.length : hostname === host,
  );
}
