import type { Page } from "playwright";
import type { Bench } from "./measures";

const RUNS = 5;

/** Returns the compressed size of everything that was loaded until the buttons of the drawn page worked. */
export function loadedBeforeGate({ open }: Bench): Promise<number> {
  return open(async (page) => {
    const usableSince = await buttonsWork(page);
    return page.evaluate((usable) => {
      const loaded = (performance.getEntriesByType("resource") as PerformanceResourceTiming[]).filter(
        ({ name, responseEnd }) => /\.(js|css)$/.test(new URL(name).pathname) && responseEnd <= usable,
      );
      if (!loaded.length) throw new Error("The page loaded no scripts or styles.");
      return loaded.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0) / 1000;
    }, usableSince);
  });
}

/** Returns the median time from the request for the page to its first content, over several first visits. */
export function firstPicture({ open }: Bench): Promise<number> {
  return medianVisit(() => open(firstPaint));
}

/**
 * Returns the median of the longest task while the page starts, over several first visits. Browsers report only tasks of
 * 50 ms and more: 0 when there is none.
 */
export function longestStartTask({ open }: Bench): Promise<number> {
  return medianVisit(() =>
    open(async (page) => {
      await buttonsWork(page);
      await page.waitForLoadState("networkidle");
      return page.evaluate(
        () =>
          new Promise<number>((found) => {
            let longest = 0;
            new PerformanceObserver((list) => {
              for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
            }).observe({ type: "longtask", buffered: true });
            setTimeout(() => found(longest), 100);
          }),
      );
    }),
  );
}

async function medianVisit(visit: () => Promise<number>): Promise<number> {
  const values: number[] = [];
  for (let run = 0; run < RUNS; run++) values.push(await visit());
  return values.sort((one, other) => one - other)[Math.floor(RUNS / 2)] ?? Number.NaN;
}

const firstPaint = (page: Page) => timeOf(page, "paint", "first-contentful-paint");
/** The page sets this mark itself. */
const buttonsWork = (page: Page) => timeOf(page, "mark", "usable");

function timeOf(page: Page, type: string, name: string): Promise<number> {
  return page.evaluate(
    ([type, name]) =>
      new Promise<number>((reached, fail) => {
        setTimeout(() => fail(new Error(`The page never reached "${name}".`)), 10_000);
        new PerformanceObserver((list) => {
          const [first] = list.getEntriesByName(name);
          if (first) reached(first.startTime);
        }).observe({ type, buffered: true });
      }),
    [type, name] as const,
  );
}
