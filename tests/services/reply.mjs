/** An answer that is not plain JSON with status 200. */
export class Reply {
  constructor(status, body = "", headers = {}) {
    Object.assign(this, { status, body, headers });
  }
}

export const redirect = (address) => new Reply(302, "", { Location: address });
