import * as overlays from "../state/overlays";
import { agree, question } from "../state/question";
import { Modal } from "../widgets/modal";

export function QuestionModal() {
  const asked = question.value;
  if (!asked) return null;
  return (
    <Modal key={asked} overlay="question" class="share-modal" title={asked.title}>
      <h2>{asked.title}</h2>
      <p>{asked.text}</p>
      <footer class="modal-footer">
        <button onClick={() => overlays.close("question")}>Cancel</button>
        <button class={asked.instead ? "" : "danger"} onClick={() => agree()}>
          {asked.answer}
        </button>
        {asked.instead && (
          <button class="primary" onClick={() => agree(asked.instead)}>
            {asked.instead.answer}
          </button>
        )}
      </footer>
    </Modal>
  );
}
