import { exactly, type Running } from "./commands/command";
import { COMMANDS } from "./commands/table";
import { type Bytes, frame, pagesOf, Refusal, type Request, refusal } from "./frames";

/** Understands requests and words their answers. */
export class Requests {
  readonly #keyboard: Running;
  readonly #blame: (text: string) => void;
  /** What has come so far of a write on several pages. Any other request ends it. */
  #run: { name: string; pages: Uint8Array[] } = { name: "", pages: [] };

  /** `blame` hears what a keyboard on a desk would have punished. */
  constructor(keyboard: Running, blame: (text: string) => void) {
    this.#keyboard = keyboard;
    this.#blame = blame;
  }

  /** `heeds` may refuse what is asked; where it gives false, only the answer is as usual. */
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

  /** The request's data, or null while pages are to come. */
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

/** Tags and runs are for the commands that only these keyboards know. */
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
