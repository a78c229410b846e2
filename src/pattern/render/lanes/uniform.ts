// One pitch for a whole stretch of lane, chosen so that its corners fall as near as they can to a mirror axis.
import type { Knot } from "#pattern/render/lanes/knots.ts";
import type { LanePrep, Segment } from "#pattern/render/lanes/prepare.ts";
import { Memo2, MEMO_CAP } from "#pattern/render/memo.ts";
import type { MirrorAxis } from "#pattern/render/tile-analysis.ts";

/** By what share a uniform pitch may differ from the natural one. */
export const STRETCH = 0.08;
const EVEN_CANDIDATES = 161;

/** A place that should fall on the wanted phase: its signed distance along the lane, and how much that matters. */
interface Term {
  readonly cum: number;
  readonly w: number;
}

export interface UniformFit {
  readonly pitch: number;
  /** At the start of the first segment. */
  readonly phase: number;
}

/** The pitch, and the knots of each segment. */
export function uniformLayout(prep: LanePrep, segments: readonly Segment[], axis: MirrorAxis, natural: number) {
  const terms = termsOf(prep, segments, natural, prep.closed, prep.closed);
  const fit = axis.symmetric ? searchUniform(terms, axis.a, 0.5, natural) : searchUniform(terms, 0, 1, natural);
  // A ring with a seam must close on a whole repeat.
  const total = Math.abs(terms.at(-1)?.cum ?? 0);
  const repeats = prep.seam ? Math.round(total / fit.pitch) : 0;
  const pitch = repeats >= 1 ? total / repeats : fit.pitch;
  return { pitch, knots: uniformKnots(segments, { pitch, phase: fit.phase }) };
}

/** Sharp corners between long sides count most. */
export function termsOf(
  prep: LanePrep,
  segments: readonly Segment[],
  natural: number,
  withStart: boolean,
  withEnd: boolean,
): Term[] {
  const terms: Term[] = withStart ? [{ cum: 0, w: 2 }] : [];
  let travelled = 0;
  segments.forEach(({ g, len }, index) => {
    travelled += g * len;
    const next = segments[index + 1];
    if (!next) {
      if (withEnd) terms.push({ cum: denoised(travelled), w: 2 });
    } else if (prep.reversal[next.i]) {
      const sharpness = Math.min(1, Math.abs(prep.turns[next.i]!) / (Math.PI / 2));
      const w = sharpness * Math.max(Math.min(1, Math.min(len, next.len) / (1.5 * natural)), 0.25);
      if (w > 0.02) terms.push({ cum: denoised(travelled), w: denoised(w) });
    }
  });
  return terms;
}

/** A lane and its mirror twin differ by rounding errors, which must not make them break a tie differently. */
const denoised = (value: number): number => Math.round(value * 1e7) / 1e7;

export function uniformKnots(segments: readonly Segment[], { pitch, phase }: UniformFit): Knot[][] {
  let psi = phase;
  return segments.map(({ g, len }) => {
    const start = { s: 0, psi };
    psi += (g * len) / pitch;
    return [start, { s: len, psi }];
  });
}

/** A lane that has only moved, or is another's twin, has the same terms. Dragging a size moves most of the sheet. */
const searches = new Memo2<UniformFit>(MEMO_CAP);

/** The pitch and phase that bring the terms nearest to the wanted phase, modulo `modulus`, with the least stretch. */
export function searchUniform(terms: readonly Term[], wanted: number, modulus: number, natural: number): UniformFit {
  const key = [wanted, modulus, natural, ...terms.flatMap(({ cum, w }) => [cum, w])].join();
  return searches.get(key, () => bestFit(terms, wanted, modulus, natural));
}

function bestFit(terms: readonly Term[], wanted: number, modulus: number, natural: number): UniformFit {
  let best = { pitch: natural, phase: 0, cost: Infinity };
  for (const pitch of terms.length > 0 ? candidatePitches(terms, modulus, natural) : []) {
    const penalty = 0.04 * ((pitch / natural - 1) / STRETCH) ** 2;
    if (penalty >= best.cost) continue;
    const { phase, cost } = bestPhase(terms, pitch, wanted, modulus);
    if (penalty + cost < best.cost - 1e-12) best = { pitch, phase, cost: penalty + cost };
  }
  return { pitch: best.pitch, phase: best.phase };
}

/** Evenly spaced ones, then those that fit exactly between two terms. */
function candidatePitches(terms: readonly Term[], modulus: number, natural: number): number[] {
  const [least, most] = [natural * (1 - STRETCH), natural * (1 + STRETCH)];
  const pitches = Array.from(
    { length: EVEN_CANDIDATES },
    (_, i) => least + ((most - least) * i) / (EVEN_CANDIDATES - 1),
  );
  terms.forEach((from, index) => {
    for (const to of terms.slice(index + 1)) {
      const span = Math.abs(to.cum - from.cum) / modulus;
      for (let count = Math.max(1, Math.floor(span / most)); count <= Math.ceil(span / least); count++) {
        if (span / count >= least && span / count <= most) pitches.push(span / count);
      }
    }
  });
  return pitches;
}

function bestPhase(terms: readonly Term[], pitch: number, wanted: number, modulus: number) {
  const offsets = terms.map(({ cum }) => (cum / pitch - wanted) / modulus);
  const best = { phase: 0, cost: Infinity };
  const tryPhase = (phase: number) => {
    const shift = phase / modulus;
    let cost = 0;
    for (let i = 0; i < offsets.length; i++) {
      const miss = shift + offsets[i]! - Math.floor(shift + offsets[i]! + 0.5);
      cost += terms[i]!.w * miss * miss;
    }
    if (cost < best.cost) {
      best.phase = phase;
      best.cost = cost;
    }
  };
  for (let step = 0; step < 40; step++) tryPhase((step * modulus) / 40);
  for (const parts of [40, 320, 2560]) {
    const centre = best.phase;
    for (let eighths = -8; eighths <= 8; eighths++) tryPhase(centre + (eighths * modulus) / parts / 8);
  }
  return best;
}
