import { exactly, type Running } from "./commands/command";
import { COMMANDS } from "./commands/table";
import { type Bytes, frame, pagesOf, Refusal, type Request, refusal } from "./frames";

/** Decodes requests and creates their answers. */
export class Requests {
  readonly #keyboard: Running;
  readonly #blame: (text: string) => void;
  /** The pages received so far of a longer write. Any other request ends it. */
  #run: { name: string; pages: Uint8Array[] } = { name: "", pages: [] };

  /** `blame` is called for mistakes that could cause problems with a real keyboard. */
  constructor(keyboard: Running, blame: (text: string) => void) {
    this.#keyboard = keyboard;
    this.#blame = blame;
  }

  /** Answers a request. `heeds` may refuse it. If it returns false, the request is confirmed but ignored. */
  answer(request: Request, heeds: (data: Uint8Array) => boolean): Uint8Array[] {
    try {
      return this.#answer(request, heeds);
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      if (error.message) this.#blame(`${nameOf(request)}: ${error.message}`);
      this.#run = { name: "", pages: [] };
      return [refusal(request, error)];
    }
  }

  #answer(request: Request, heeds: (data: Uint8Array) => boolean): Uint8Array[] {
    const known = COMMANDS[request.command]?.[request.sub];
    if (!known) throw new Refusal("unknown", "unknown");
    const data = this.#gather(request);
    if (!data) return answerPages(request, [[]]);
    const { takes = exactly(0) } = known;
    if (!takes(data.length)) throw new Refusal("malformed", `${data.length} bytes of data`);
    const answer = (heeds(data) && known.run(this.#keyboard, data, request.page)) || [];
    return answerPages(request, "pages" in answer ? answer.pages : pagesOf(answer));
  }

  /** Returns the request's data, or null until all pages have arrived. */
  #gather(request: Request): Uint8Array | null {
    const { page, run, data } = request;
    const name = `${nameOf(request)} on ${run} pages`;
    if (run <= 1 || page === 0 || this.#run.name !== name) this.#run = { name, pages: [] };
    if (run <= 1) return data;
    const { pages } = this.#run;
    if (page !== pages.length) throw new Refusal("malformed", `page ${page} after ${pages.length} pages`);
    pages.push(data);
    return pages.length < run ? null : Uint8Array.from(pages.flatMap((each) => [...each]));
  }
}

/** Returns the reports of an answer. Only the commands that only these keyboards have use tags and runs. */
function answerPages({ command, sub, page, tag }: Request, pages: readonly Bytes[]): Uint8Array[] {
  return pages.map((data, index) =>
    frame({
      command,
      sub,
      page: page + index,
      data: Uint8Array.from(data),
      run: tag ? pages.length : 0,
      tag,
    }),
  );
}

function nameOf({ command, sub }: Request): string {
  return `Command ${[command, sub].map((byte) => byte.toString(16).padStart(2, "0")).join("/")}`;
}
