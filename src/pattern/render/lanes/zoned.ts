// Puts a mirror axis of a symmetric tile on every corner of a lane. Each corner has a zone with a pitch of its own,
// whole repeats fill the middle of each run, and the length that is left over is spread over all these pitches.
import { cornerQuality } from "#pattern/render/lanes/corner-quality.ts";
import { frac, type Knot, knotPsi } from "#pattern/render/lanes/knots.ts";
import { leastNorm } from "#pattern/render/lanes/least-norm.ts";
import { type LanePrep, lengthOf, runsOf, type Segment } from "#pattern/render/lanes/prepare.ts";
import { searchUniform, STRETCH, termsOf, type UniformFit, uniformKnots } from "#pattern/render/lanes/uniform.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import type { Lane } from "#pattern/template/built-geometry.ts";

/** Every combination of the two axes is tried, so each further corner doubles the work. */
const MOST_CHOOSABLE_CORNERS = 12;

/** Mirror twins differ by rounding errors, and must still break a tie the same way. */
const TIE = 1e-9;

interface ZonedRequest {
  readonly lane: Lane;
  readonly tile: EngineTile;
  readonly prep: LanePrep;
  readonly segments: readonly Segment[];
  /** The phase of the tile's first mirror axis. The second is half a repeat on. */
  readonly axis: number;
  readonly natural: number;
  readonly cap: number;
}

interface Corner {
  /** An end of an open lane, where any phase will do. */
  readonly free: boolean;
  readonly vertex: number;
  readonly zone: number;
  /** Set where a cluster of short runs ends. */
  fixed?: UniformFit;
}

interface Run {
  readonly segments: readonly Segment[];
  readonly length: number;
  readonly g: number;
  readonly from: Corner;
  readonly to: Corner;
  /** Too short for its zones: it is laid out at one pitch together with its short neighbours. */
  readonly short: boolean;
}

/** In repeats: from the first corner to a whole phase, the whole repeats in the middle, and on to the second corner. */
interface Division {
  readonly run: Run;
  readonly leadIn: number;
  readonly middle: number;
  readonly leadOut: number;
}

interface Plan {
  readonly phases: ReadonlyMap<Corner, number>;
  readonly divisions: readonly Division[];
  readonly pitchAt: (corner: Corner) => number;
  readonly cost: number;
}

/** The knots of each segment, or undefined when the corners cannot be centred within the cap. */
export function zonedLayout(request: ZonedRequest): Knot[][] | undefined {
  const { corners, runs } = runsAndCorners(request);
  if (corners.every(({ free }) => free) || runs.every(({ short }) => short)) return undefined;

  const knots = layOutClusters(request, runs);
  const plan = bestPlan(request, corners, runs);
  if (!plan) return undefined;
  for (const division of plan.divisions) {
    const runKnots = knotsOf(division, plan);
    let start = 0;
    for (const { i, len } of division.run.segments) {
      knots[i] = knotsBetween(runKnots, start, len);
      start += len;
    }
  }
  return knots;
}

/** How far from a corner its mitre reaches, and a lane's width more. */
const cornerZone = (width: number, turn: number): number =>
  width * (1 + Math.min(Math.tan(Math.min(Math.abs(turn) / 2, Math.PI / 2 - 0.001)), 4)) + 1;

function runsAndCorners({ lane, prep, segments, natural }: ZonedRequest) {
  const chains = runsOf(segments);
  const endAt = (vertex: number): Corner => ({ free: !prep.closed, vertex, zone: 0 });
  const between = chains.slice(1).map((chain): Corner => {
    const vertex = chain[0]!.i;
    return { free: false, vertex, zone: cornerZone(lane.width, prep.turns[vertex]!) };
  });
  const corners = [endAt(0), ...between, endAt(segments.length)];
  const runs = chains.map((chain, j): Run => {
    const [from, to, length] = [corners[j]!, corners[j + 1]!, lengthOf(chain)];
    const short = length < from.zone + to.zone + 0.25 * natural - TIE;
    return { segments: chain, length, g: chain[0]!.g, from, to, short };
  });
  return { corners, runs };
}

/** Returns the knots of the short runs' segments, by segment index, and fixes the corners at each cluster's ends. */
function layOutClusters({ prep, axis, natural }: ZonedRequest, runs: readonly Run[]): Knot[][] {
  const clusters: Run[][] = [];
  runs.forEach((run, j) => {
    if (!run.short) return;
    if (runs[j - 1]?.short) clusters.at(-1)!.push(run);
    else clusters.push([run]);
  });

  const knots: Knot[][] = [];
  for (const cluster of clusters) {
    const [{ from }, { to }] = [cluster[0]!, cluster.at(-1)!];
    const segments = cluster.flatMap((run) => run.segments);
    const fit = searchUniform(termsOf(prep, segments, natural, !from.free, !to.free), axis, 0.5, natural);
    const laidOut = uniformKnots(segments, fit);
    segments.forEach(({ i }, index) => (knots[i] = laidOut[index]!));
    if (!from.free) from.fixed = { pitch: fit.pitch, phase: frac(fit.phase) };
    if (!to.free) to.fixed = { pitch: fit.pitch, phase: frac(laidOut.at(-1)!.at(-1)!.psi) };
  }
  return knots;
}

function bestPlan(request: ZonedRequest, corners: readonly Corner[], runs: readonly Run[]): Plan | undefined {
  const { lane, tile, prep, axis, natural } = request;
  const choosable = corners.filter(({ free, fixed }) => !free && !fixed);
  if (choosable.length > MOST_CHOOSABLE_CORNERS) return undefined;

  const options = choosable.map((corner) => {
    const sign = runs.find(({ to }) => to === corner)?.g ?? -runs[0]!.g;
    return [frac(axis), frac(axis + 0.5)].map((phase) => {
      return {
        corner,
        phase,
        quality: cornerQuality(tile, lane, prep, corner.vertex, { sign, phase, pitch: natural }),
      };
    });
  });
  const longRuns = runs.filter(({ short }) => !short);

  let best: Plan | undefined;
  for (let mask = 0; mask < 2 ** choosable.length; mask++) {
    const chosen = options.map((pair, bit) => pair[(mask >> bit) & 1]!);
    const quality = chosen.reduce((sum, option) => sum + option.quality, 0);
    if (best && quality >= best.cost) continue;

    const phases = new Map(chosen.map(({ corner, phase }) => [corner, phase]));
    for (const corner of corners) if (corner.fixed) phases.set(corner, corner.fixed.phase);
    const divisions = longRuns.map((run) => divide(run, phases, natural));
    if (!divisions.every((division) => division !== undefined)) continue;

    const fit = fitPitches(request, choosable, divisions);
    if (fit && (!best || quality + fit.cost < best.cost - TIE)) {
      best = { phases, divisions, pitchAt: fit.pitchAt, cost: quality + fit.cost };
    }
  }
  return best;
}

const zonePitch = (corner: Corner, natural: number): number => corner.fixed?.pitch ?? natural;

function divide(run: Run, phases: Plan["phases"], natural: number): Division | undefined {
  /** The repeats from a corner to the first whole phase that lies beyond its zone. */
  const lead = (corner: Corner, sign: number) => {
    const phase = phases.get(corner);
    if (phase === undefined) return 0;
    const toWhole = frac(sign * phase);
    return toWhole + Math.max(0, Math.ceil(corner.zone / zonePitch(corner, natural) - toWhole - 1e-9));
  };
  const [leadIn, leadOut] = [lead(run.from, -run.g), lead(run.to, run.g)];
  const rest = (run.length - leadIn * zonePitch(run.from, natural) - leadOut * zonePitch(run.to, natural)) / natural;
  const misfit = (count: number) => Math.abs(run.length / ((leadIn + count + leadOut) * natural) - 1);
  const [fewer, more] = [Math.floor(rest), Math.ceil(rest)].filter(
    (count) => count >= 0 && leadIn + count + leadOut >= 0.2,
  );
  if (fewer === undefined) return undefined;
  return { run, leadIn, leadOut, middle: more !== undefined && misfit(more) < misfit(fewer) - TIE ? more : fewer };
}

/** The pitches of the choosable corners and of the middles that fill every run with the least stretch. */
function fitPitches({ natural, cap }: ZonedRequest, choosable: readonly Corner[], divisions: readonly Division[]) {
  const stretched = divisions.filter(({ middle }) => middle > 0);
  const equations = divisions.map((division) => {
    const { run, leadIn, middle, leadOut } = division;
    const covered = leadIn * zonePitch(run.from, natural) + middle * natural + leadOut * zonePitch(run.to, natural);
    const coefficients = [
      ...choosable.map((corner) => (corner === run.from ? leadIn : corner === run.to ? leadOut : 0)),
      ...stretched.map((other) => (other === division ? middle : 0)),
    ];
    return { coefficients, total: run.length - covered };
  });
  const weights = [...choosable, ...stretched].map((_, variable) => {
    const repeats = equations.reduce((sum, { coefficients }) => sum + coefficients[variable]!, 0);
    return repeats < 1e-9 ? 0.001 : repeats;
  });
  const shares = leastNorm(equations, weights)?.map((deviation) => deviation / natural);
  if (!shares) return undefined;

  const pitchAt = (corner: Corner) => corner.fixed?.pitch ?? natural * (1 + (shares[choosable.indexOf(corner)] ?? 0));
  const covers = (corner: Corner, lead: number) =>
    !choosable.includes(corner) || lead * pitchAt(corner) >= corner.zone - 1e-6;
  const largest = Math.max(0, ...shares.map(Math.abs));
  if (largest > cap + 1e-9) return undefined;
  if (!divisions.every(({ run, leadIn, leadOut }) => covers(run.from, leadIn) && covers(run.to, leadOut))) {
    return undefined;
  }

  const totalWeight = weights.reduce((sum, weight) => sum + weight, 0);
  const meanSquare = shares.reduce((sum, share, i) => sum + weights[i]! * share ** 2, 0) / Math.max(totalWeight, 1e-9);
  return { pitchAt, cost: (2 * largest ** 2 + 1.5 * meanSquare) / STRETCH ** 2 };
}

function knotsOf({ run, leadIn, middle, leadOut }: Division, { phases, pitchAt }: Plan): Knot[] {
  const start = phases.get(run.from) ?? 0;
  const middleStart = { s: leadIn * pitchAt(run.from), psi: start + run.g * leadIn };
  const middleEnd = { s: run.length - leadOut * pitchAt(run.to), psi: middleStart.psi + run.g * middle };
  return [
    { s: 0, psi: start },
    ...(middleStart.s > 1e-9 ? [middleStart] : []),
    ...(middle > 0 && middleEnd.s > middleStart.s + 1e-9 ? [middleEnd] : []),
    { s: run.length, psi: middleEnd.psi + run.g * leadOut },
  ];
}

/** A run's knots over one of its segments, measured from that segment's start. */
function knotsBetween(knots: readonly Knot[], start: number, length: number): Knot[] {
  const inside = knots.map(({ s, psi }) => ({ s: s - start, psi })).filter(({ s }) => s > 1e-9 && s < length - 1e-9);
  return [{ s: 0, psi: knotPsi(knots, start) }, ...inside, { s: length, psi: knotPsi(knots, start + length) }];
}
