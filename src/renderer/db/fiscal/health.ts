import { BehaviorSubject, type Observable } from "rxjs";
import { currentTime } from "#shared/utils/current-time.ts";

const downSince = new BehaviorSubject<number | undefined>(undefined);

/** When the fiscal program first failed to respond, in milliseconds. `undefined` while it responds. */
export const imsDownSince$: Observable<number | undefined> = downSince.asObservable();

export const imsDownSince = (): number | undefined => downSince.value;

export function reportImsHealth(isHealthy: boolean): void {
  const next = isHealthy ? undefined : (downSince.value ?? currentTime());
  if (next !== downSince.value) downSince.next(next);
}
