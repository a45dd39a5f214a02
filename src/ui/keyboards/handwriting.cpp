#include "ui/keyboards/handwriting.h"

#include <algorithm>
#include <utility>

#include "device/clock.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ui/handwriting";
constexpr int kRestMs = 1000;             // the pen rests: the character is complete
constexpr int kBetweenCharacters = 3000;  // on the first pad, before the next pause counts
constexpr HandWritePoint kEndOfStroke = {-1, 0};
constexpr StandbyWord kUnknown = {{}, -1};

int64_t firstPadRestsUntil = 0;

}  // namespace

// ---- Opening and closing

void WritingDesk::Open(Setup setup) {
  Close();
  setup_ = std::move(setup);
  characters_.assign(gbk::Count(setup_.window->czNavigation), kUnknown);
  isOpen_ = true;
}

void WritingDesk::Close() {
  ++visit_;
  isOpen_ = isWriting_ = isDown_ = isAsking_ = searchesAgain_ = false;
  points_.clear();
  waiting_.clear();
  whenRead_ = {};
  characters_.clear();
  correcting_ = -1;
}

// ---- The pen

int WritingDesk::PadAt(int x, int y) const {
  if (!isOpen_) return -1;
  const KRPoint point = {x - setup_.window->rcWindow.left, y - setup_.window->rcWindow.top};
  for (size_t i = 0; i < setup_.pads.size(); ++i)
    if (KRPtInRect(&setup_.pads[i], point)) return int(i);
  return -1;
}

// Those that are still being recognised count too.
int WritingDesk::Written() const {
  return int(gbk::Count(setup_.window->czNavigation) + waiting_.size()) + isAsking_;
}

bool WritingDesk::Begin(int pad) {
  if (correcting_ < 0 && Written() >= setup_.most) {
    DebugLog(kLog, __LINE__, ">= %d", setup_.most);
    return false;
  }
  pad_ = pad;
  points_.clear();
  whenRead_ = {};
  isWriting_ = true;
  WaitForRest();
  return true;
}

void WritingDesk::AddPoint(int x, int y) {
  if (points_.size() < kMostPoints)
    points_.push_back({int16_t(x - setup_.window->rcWindow.left), int16_t(y - setup_.window->rcWindow.top)});
  *lastMove_ = MonotonicMs();
}

void WritingDesk::EndStroke() {
  isDown_ = false;
  if (points_.size() < kMostPoints) points_.push_back(kEndOfStroke);
}

bool WritingDesk::PenDown(int x, int y) {
  const int pad = PadAt(x, y);
  if (pad < 0) return false;
  if (isDown_) EndStroke();  // its release got lost
  if (isWriting_ && pad != pad_) EndCharacter();
  if (!isWriting_ && !Begin(pad)) return true;
  isDown_ = true;
  AddPoint(x, y);
  const KRPoint at = OnPaper(x, y);
  MoveTo(setup_.paper(), at.x, at.y);
  if (setup_.inked) setup_.inked();
  return true;
}

KRPoint WritingDesk::OnPaper(int x, int y) const {
  if (setup_.paperIsScreen) return {x, y};
  return {x - setup_.window->rcWindow.left, y - setup_.window->rcWindow.top};
}

bool WritingDesk::PenMove(int x, int y) {
  if (!isDown_) return false;
  if (PadAt(x, y) != pad_) {
    EndStroke();
    return true;
  }
  if (points_.size() >= kMostPoints) return true;
  AddPoint(x, y);
  const KRPoint at = OnPaper(x, y);
  LineTo(setup_.paper(), at.x, at.y);
  if (setup_.inked) setup_.inked();
  return true;
}

bool WritingDesk::PenUp(int x, int y) {
  if (!isDown_) return false;
  PenMove(x, y);
  if (isDown_) EndStroke();
  return true;
}

void WritingDesk::DrawInk(HDC paper) const {
  if (!isWriting_) return;
  const KRPoint corner = setup_.paperIsScreen
                             ? KRPoint{setup_.window->rcWindow.left, setup_.window->rcWindow.top}
                             : KRPoint{0, 0};
  bool begins = true;
  for (const HandWritePoint& point : points_) {
    if (point.x < 0) {
      begins = true;
      continue;
    }
    (begins ? MoveTo : LineTo)(paper, corner.x + point.x, corner.y + point.y);
    begins = false;
  }
  if (!points_.empty() && points_.back().x >= 0)
    MoveToOnly(paper, corner.x + points_.back().x, corner.y + points_.back().y);
}

// ---- A character is complete

void WritingDesk::WaitForRest() {
  const int64_t now = MonotonicMs();
  lastMove_ = std::make_shared<std::atomic<int64_t>>(now);
  const int64_t earliest = pad_ == 0 ? firstPadRestsUntil : now;
  StartJob("handwriting pad", [this, visit = visit_, lastMove = lastMove_, earliest](Worker& self) {
    auto left = [&] { return std::max(lastMove->load(), earliest) + kRestMs - MonotonicMs(); };
    for (int64_t ms = left(); ms > 0; ms = left())
      if (!self.Wait(int(ms))) return;
    CallOnMessageThread([this, visit, lastMove] {
      if (visit != visit_ || lastMove != lastMove_ || !isWriting_) return;
      // The pen has moved again while the message was on its way.
      MonotonicMs() - *lastMove < kRestMs ? WaitForRest() : EndCharacter();
    });
  });
}

void WritingDesk::EndCharacter() {
  if (isDown_) EndStroke();
  isWriting_ = false;
  if (pad_ == 0) firstPadRestsUntil = MonotonicMs() + kBetweenCharacters;
  waiting_.push_back({std::move(points_), correcting_});
  points_.clear();
  if (setup_.wiped) setup_.wiped();
  AskNext();
}

void WritingDesk::WhenRead(std::function<void()> act) {
  if (isWriting_) EndCharacter();
  if (!IsBusy()) return act();
  whenRead_ = std::move(act);
}

// ---- The recogniser. One question at a time, because each goes on from the text that the one before has
// made.

void WritingDesk::AskNext() {
  if (isAsking_ || waiting_.empty()) return;
  TabletQuestion question;
  question.points = std::move(waiting_.front().points);
  question.corrects = waiting_.front().corrects;
  waiting_.pop_front();
  question.search = setup_.searches && waiting_.empty() && !isWriting_;
  Ask(std::move(question));
}

void WritingDesk::Ask(TabletQuestion question) {
  question.forList = setup_.searches;
  if (setup_.searches) {
    question.text = setup_.window->czNavigation;
    question.characters = characters_;
    question.characters.resize(size_t(setup_.most), kUnknown);
    AddPageFilter(question);
  }
  isAsking_ = true;
  const bool started =
      StartJob("handwriting", [this, visit = visit_, question = std::move(question)](Worker& self) {
        auto answer = GetTabletData(question, self);
        if (self.Stopping()) return;
        CallOnMessageThread([this, visit, question, answer = std::move(answer)] {
          if (visit == visit_) Take(question, answer ? &*answer : nullptr);
        });
      });
  if (!started) isAsking_ = false;
}

void WritingDesk::Replace(int character, std::string_view by) {
  std::string text;
  std::string_view rest = setup_.window->czNavigation;
  for (int i = 0; !rest.empty(); ++i) {
    const std::string_view old = gbk::Next(rest);
    text += i == character ? by : old;
  }
  setup_.window->SetText(text);
}

void WritingDesk::TakeText(const TabletQuestion& question, const TabletAnswer& answer) {
  const bool isNew = question.task == TabletTask::kNewCharacter;
  if (question.corrects >= 0) {
    std::string_view candidates = answer.candidates;
    if (!candidates.empty()) Replace(question.corrects, gbk::Next(candidates));
    if (isNew) correcting_ = -1;
  } else if (isNew && !answer.text.empty()) {
    // Lists get the whole text back. If the guest has changed it meanwhile, only the new character counts.
    std::string text = answer.text;
    if (const std::string now = setup_.window->czNavigation; !setup_.searches)
      text = now + text;
    else if (now != question.text)
      text = now + text.substr(gbk::Before(text, text.size()));
    setup_.window->SetText(gbk::CutCharacters(text, size_t(setup_.most)));
  }
  const size_t count = gbk::Count(setup_.window->czNavigation);
  characters_.resize(count, kUnknown);
  const size_t of = question.corrects >= 0 ? size_t(question.corrects) : count - 1;
  if (question.task == TabletTask::kSearchAgain || of >= count) return;
  characters_[of] = kUnknown;
  gbk::Copy(characters_[of].candidates, answer.candidates);
}

void WritingDesk::Take(const TabletQuestion& question, const TabletAnswer* answer) {
  isAsking_ = false;
  const bool isOutdated = std::exchange(searchesAgain_, false);
  if (answer && (!isOutdated || question.task == TabletTask::kNewCharacter)) TakeText(question, *answer);
  if (answer && !isOutdated && setup_.searches && ListTabletRecords(question, *answer)) {
    constexpr int kHandedOver = 10, kSingers = 3;
    const int visit = visit_;
    gpCurClientView->Initialize(kHandedOver);
    gpCurClientView->Draw(question.ForSingers() ? kSingers : 0);
    if (visit != visit_) return;
  }
  if (setup_.changed) setup_.changed();
  isOpen_&& isOutdated&& waiting_.empty() ? SearchAgain() : AskNext();
  if (!answer) whenRead_ = {};
  if (whenRead_ && !IsBusy()) std::exchange(whenRead_, {})();
}

// ---- Candidates

int WritingDesk::Offered() const {
  const int last = int(characters_.size()) - 1;
  return correcting_ >= 0 && correcting_ <= last ? correcting_ : last;
}

std::string_view WritingDesk::Candidates() const {
  const int of = Offered();
  const std::string_view all = of < 0 ? std::string_view() : gbk::Field(characters_[size_t(of)].candidates);
  return gbk::Count(all) > 1 ? all : std::string_view();  // one is no choice
}

void WritingDesk::Select(int character) {
  const int count = int(characters_.size());
  if (character < 0 || character > count) return;
  const bool wasCorrecting = IsCorrecting();
  correcting_ = character < count ? character : -1;
  // Text keyboards know the candidates of what was written on them.
  if (correcting_ < 0 || isAsking_ || !setup_.searches || (!wasCorrecting && count == 1)) return;
  Ask({.task = TabletTask::kCandidates, .corrects = character, .search = true});
}

bool WritingDesk::Choose(int candidate) {
  const int of = Offered();
  const std::string_view all = Candidates();
  if (of < 0 || candidate < 0 || size_t(candidate) >= gbk::Count(all)) return false;
  std::string_view rest = all, chosen;
  for (int i = 0; i <= candidate; ++i) chosen = gbk::Next(rest);
  Replace(of, chosen);
  characters_[size_t(of)].index = candidate;
  correcting_ = -1;
  return true;
}

void WritingDesk::DeleteLast() {
  const std::string_view text = setup_.window->czNavigation;
  setup_.window->SetText(std::string(text.substr(0, gbk::Before(text, text.size()))));
  TextChanged();
}

void WritingDesk::TextChanged() {
  characters_.resize(gbk::Count(setup_.window->czNavigation), kUnknown);
  correcting_ = -1;
}

void WritingDesk::Clear() {
  Setup setup = std::move(setup_);
  setup.window->SetText({});
  Open(std::move(setup));
}

void WritingDesk::SearchAgain() {
  searchesAgain_ = isAsking_;
  if (!isAsking_) Ask({.task = TabletTask::kSearchAgain, .search = true});
}

}  // namespace ktv
